#include "ui/core/key_input.h"

#include "ui/core/keyboard.h"

#include <utility>

static constexpr uint32_t text_wait_ms = 10;

void KeyInput::Press(std::shared_ptr<KeyTarget> target, const RawKey& key, uint32_t now_ms)
{
    Finish();
    last_target_ = target;
    press_ = {.target = std::move(target), .key = key, .since_ms = now_ms};
}

void KeyInput::Name(int32_t sdl_key)
{
    if (!press_ || press_->event.key != 0)
        return; // an input method has taken the key; its text will come
    press_->event.key = ui_key_code(sdl_key);
    press_->event.character = ui_key_char(sdl_key);
    press_->event.modifiers = get_modifier_keys();
    if (!ui_key_types(sdl_key))
        Finish();
}

void KeyInput::Type(const char* text)
{
    if (!press_)
        press_ = {.target = last_target_.lock()};
    press_->event.text = text;
    Finish();
}

void KeyInput::Release(KeyTarget& target, const RawKey& key)
{
    if (press_ && press_->key.code == key.code) {
        press_->release = key;
        return;
    }
    if (!passed_on_.test(key.code))
        return;
    passed_on_.reset(key.code);
    target.PassKeyOn(key, false);
}

void KeyInput::EndPoll(uint32_t now_ms)
{
    if (press_ && now_ms - press_->since_ms > text_wait_ms)
        Finish();
}

void KeyInput::Finish()
{
    if (!press_)
        return;
    KeyPress press = *std::exchange(press_, std::nullopt);
    if (!press.target)
        return;

    bool tells_something = press.event.key != 0 || !press.event.text.IsEmpty();
    bool is_used = tells_something && press.target->UseKey(press.event);
    if (!is_used && press.key.code != 0 && !press.key.was_passed_on) {
        passed_on_.set(press.key.code);
        press.target->PassKeyOn(press.key, true);
    }
    if (press.release)
        Release(*press.target, *press.release);
}
