#include "ui/core/drop_window.h"

struct DropWindow::State { };

std::unique_ptr<DropWindow> DropWindow::Open(Listener)
{
    return nullptr;
}

DropWindow::DropWindow(std::unique_ptr<State> state) : state_(std::move(state)) { }

DropWindow::~DropWindow() = default;

void DropWindow::Add(NativeHandle) { }

void DropWindow::Remove(NativeHandle) { }

int DropWindow::Descriptor() const
{
    return -1;
}

void DropWindow::HandleEvents() { }
