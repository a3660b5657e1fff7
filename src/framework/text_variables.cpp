#include "framework/text_variables.h"

#include <mutex>
#include <unordered_map>

namespace {

std::mutex variables_lock;

std::unordered_map<PString, PString>& variables()
{
    static std::unordered_map<PString, PString> instance;
    return instance;
}

}

void set_text_variable(const PString& name, const PString& value)
{
    std::scoped_lock guard(variables_lock);
    variables()[name] = value;
}

PString expand_text_variables(std::string_view text)
{
    std::scoped_lock guard(variables_lock);
    PString expanded;
    while (!text.empty()) {
        size_t opening = text.find('{');
        size_t closing = text.find('}', opening);
        if (closing == std::string_view::npos)
            break;
        auto variable = variables().find(text.substr(opening + 1, closing - opening - 1));
        bool is_known = variable != variables().end();
        expanded += text.substr(0, is_known ? opening : opening + 1);
        if (is_known)
            expanded += variable->second;
        text.remove_prefix(is_known ? closing + 1 : opening + 1);
    }
    expanded += text;
    return expanded;
}
