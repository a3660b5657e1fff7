#include "ui/desktop/platform_window.h"

#include "ui/desktop/drag/drag_source.h"
#include "ui/desktop/native_window.h"
#include "ui/desktop/ui_thread.h"
#include "ui/desktop/window_loop.h"

std::unique_ptr<PlatformWindow> PlatformWindow::Open(
    NativeHandle parent, int width, int height, WindowClient& client)
{
    std::shared_ptr<UIThread> thread = UIThread::Get();
    if (!thread)
        return nullptr;
    std::shared_ptr<NativeWindow> window;
    thread->Call([&] { window = thread->Loop().Open(parent, width, height, client); });
    if (!window)
        return nullptr;
    return std::unique_ptr<PlatformWindow>(new PlatformWindow(std::move(thread), std::move(window)));
}

PlatformWindow::PlatformWindow(std::shared_ptr<UIThread> thread, std::shared_ptr<NativeWindow> window)
    : thread_(std::move(thread)), window_(std::move(window))
{
}

PlatformWindow::~PlatformWindow()
{
    thread_->Call([this] {
        thread_->Loop().Close(window_);
        window_.reset();
    });
}

void PlatformWindow::Resize(int width, int height)
{
    thread_->Post([window = window_, width, height] { window->Resize(width, height); });
}

WindowSize PlatformWindow::Size() const
{
    WindowSize size;
    thread_->Call([&] { size = window_->Size(); });
    return size;
}

void PlatformWindow::AskForSize(int width, int height)
{
    thread_->Post([window = window_, width, height] { window->AskForSize({width, height}); });
}

std::optional<WindowSize> PlatformWindow::TakeAskedSize()
{
    WindowSize size = window_->TakeAskedSize();
    return size == WindowSize() ? std::nullopt : std::optional(size);
}

void PlatformWindow::SetSizeLimits(float min_width, float max_width, float min_height, float max_height)
{
    thread_->Post(
        [=, window = window_] { window->SetSizeLimits(min_width, max_width, min_height, max_height); });
}

PointerState PlatformWindow::GetPointer() const
{
    return window_->GetPointer();
}

void PlatformWindow::TakeKeyboard()
{
    thread_->Post([window = window_] { window->TakeKeyboard(); });
}

void PlatformWindow::ReturnKeyboard()
{
    thread_->Post([window = window_] { window->ReturnKeyboard(); });
}

bool PlatformWindow::DragFilesOut(
    std::span<const std::string> paths, const PBufferWindow* image, int hot_x, int hot_y)
{
    std::shared_ptr<UIThread> thread = thread_; // the window may be closed meanwhile
    std::shared_ptr<NativeWindow> window = window_;
    thread->Call([&] { window->LendPointer(); });
    bool is_taken = drag_files_out(paths, image, hot_x, hot_y, window->UntilClosed());
    thread->Call([&] { window->TakePointerBack(); });
    return is_taken;
}
