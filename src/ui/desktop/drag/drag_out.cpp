#include "ui/desktop/drag/drag_out.h"

#include "ui/desktop/drag/drag_source.h"

DragOut::DragOut(Request request) : request_(std::move(request)), thread_("QuorvaneDrag", [this] { Run(); })
{
    if (thread_.Resume() != 0)
        has_ended_ = true;
}

DragOut::~DragOut()
{
    stop_.request_stop();
    thread_.Join();
    if (request_.done)
        request_.done(is_taken_);
}

void DragOut::Run()
{
    PBufferWindow image = request_.image.View();
    is_taken_ = drag_files_out(request_.paths, image.clip.HasArea() ? &image : nullptr, request_.hot_x,
        request_.hot_y, stop_.get_token());
    has_ended_ = true;
}
