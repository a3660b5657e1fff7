#pragma once

#include <cstdlib>
#include <string>

// Changes a variable of the environment for one test.
class EnvironmentVariable {
public:
    EnvironmentVariable(const char* name, const std::string& value) : name_(name)
    {
        if (const char* before = getenv(name)) {
            was_set_ = true;
            before_ = before;
        }
        setenv(name, value.c_str(), 1);
    }
    ~EnvironmentVariable() { was_set_ ? setenv(name_, before_.c_str(), 1) : unsetenv(name_); }

private:
    const char* name_;
    bool was_set_ = false;
    std::string before_;
};
