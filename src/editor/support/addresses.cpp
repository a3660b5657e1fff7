#include "editor/support/addresses.h"

#include "framework/objects/message.h"

namespace {

enum class Kind { web_page, mailbox };

struct AddressSetting {
    const char* key;
    PString Addresses::*field;
    Kind kind;
    const char* default_text;
};

constexpr AddressSetting address_settings[] = {
    {"update_url", &Addresses::update_url, Kind::web_page, ""},
    {"download_url", &Addresses::download_url, Kind::web_page, ""},
    {"user_guide_url", &Addresses::user_guide_url, Kind::web_page, ""},
    {"forum_url", &Addresses::forum_url, Kind::web_page, ""},
    {"support_email", &Addresses::support_email, Kind::mailbox, ""},
};

PString percent_encoded(std::string_view text, char also_kept = '-')
{
    constexpr std::string_view unreserved =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    PString encoded;
    for (char character : text) {
        if (character == also_kept || unreserved.find(character) != unreserved.npos)
            encoded.AppendChar(character);
        else
            encoded += PString::Format("%%%02X", static_cast<uint8_t>(character));
    }
    return encoded;
}

}

Addresses read_addresses(const PMessage& settings)
{
    Addresses addresses;
    for (const AddressSetting& setting : address_settings) {
        const char* stored = settings.FindCString(setting.key);
        const PString text = stored ? stored : setting.default_text;
        if (setting.kind == Kind::mailbox || text.StartsWith("http://") || text.StartsWith("https://"))
            addresses.*setting.field = text;
    }
    return addresses;
}

PString mail_address(std::string_view receiver, std::string_view subject, std::string_view body)
{
    return PString::Format("mailto:%s?subject=%s&body=%s", percent_encoded(receiver, '@').CStr(),
        percent_encoded(subject).CStr(), percent_encoded(body).CStr());
}

PString file_address(std::string_view path)
{
    return PString("file://") + percent_encoded(path, '/');
}
