#include "context/core/operation_frame.h"

const OperationFrame::Notes& OperationFrame::Enter(Operation operation, Run run, Notes present)
{
    bool repeats = run != Run::on_top && operation == last_ && operation != Operation::none;
    if (!repeats)
        base_ = std::move(present);
    if (repeats && run == Run::replay)
        set_global_random_state(random_);
    else
        random_ = global_random_state();
    last_ = operation;
    return base_;
}
