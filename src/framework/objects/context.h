#pragma once

#include "framework/list.h"
#include "framework/objects/message.h"
#include "framework/objects/object.h"

class PApplication;
class PLooper;

// A part of the program with a name, in a tree of such parts. It takes commands as messages and keeps
// settings, which its nearest ancestor with settings stores under its name. The constructor of a subclass
// registers its settings and loads them with LoadRegisteredSettings(this); its destructor begins with
// SaveRegisteredSettings(this).
class Context : public Object, public MessageTarget {
public:
    Context(Context* parent, std::string_view name);

    // Deletes its children, stores its settings and quits its loopers.
    ~Context() override;

    const PString& Name() const { return name_; }
    void SetName(std::string_view name) { name_ = name; }

    // The tree. Children stand in the order of their priorities, highest first; 50 is usual.

    Context* Parent() const { return parent_; }
    const TList<Context*>& Children() const { return children_; }
    void SetPriority(int priority);

    // From the last to the first, each after its own children. A priority of 9 or less says that somebody
    // else owns the child: it only stores its settings and loses its parent.
    void DeleteChildren();

    // The application that was set on the root of this tree, or null.
    PApplication* Application() const { return parent_ ? parent_->Application() : application_; }
    void SetApplication(PApplication* application) { application_ = application; }

    // Settings

    // Made when there are none yet.
    PMessage& Settings();
    bool HasSettings() const { return settings_ != nullptr; }

    // Takes them from the nearest ancestor with settings once more, when those may be newer.
    void ReadSettings();

    // Keeps the settings in a message that belongs to somebody else, such as the application's.
    void UseSettings(PMessage* settings);

    // False = no ancestor gets these settings.
    void SetStoresSettings(bool stores) { stores_settings_ = stores; }

    // Brings the settings of the whole tree up to date, children first. A root copies them to the
    // destination, if any.
    virtual void SaveSettings(PMessage* destination);

    // Called before the settings are saved: a subclass brings its registered variables up to date here.
    virtual void WillSaveSettings() { }

    // The bytes that are stored under this name, with the position at their end. -1 when there are none: the
    // buffer stays as it was.
    int ReadBufferField(std::string_view name, PBuffer& buffer);

    // Messages

    // Gets the messages posted here from now on, for its own handlers. The destructor quits it. When the
    // handlers use a subclass, that one has to quit it in its own destructor and set null.
    void SetLooper(PLooper* looper) { looper_ = looper; }

    // A second looper that ends with this context: the destructor quits it. It gets no messages from here.
    void SetAuxiliaryLooper(PLooper* looper) { auxiliary_looper_ = looper; }

    // With a looper: from any thread, always true. Without one: handled at once, true when it was known.
    bool PostMessage(const PMessage& message);

    // True when the command was known. Here `on_command` decides.
    virtual bool HandleCommand(PMessage* message);
    void HandleMessage(PMessage* message) override { HandleCommand(message); }

    std::function<bool(Context*, PMessage*)> on_command;

private:
    void SortChildren();
    PMessage* InheritedSettings() const;
    void StoreSettings();

    PString name_;
    Context* parent_;
    TList<Context*> children_;
    int priority_ = 50;
    PApplication* application_ = nullptr;
    PLooper* looper_ = nullptr;
    PLooper* auxiliary_looper_ = nullptr;
    std::unique_ptr<PMessage> own_settings_;
    PMessage* settings_ = nullptr; // its own or somebody else's
    bool stores_settings_ = true;
};

// The text of that name in the context's settings. A missing one is put there with the default; without a
// default the result is null.
const char* settings_get_string(Context* context, std::string_view name, const char* default_text);

// A message that contexts of the same name under the same parent share. It lies in the parent's settings; a
// context whose parent has none shares nothing.

// Without such a message the target stays as it was.
void get_shared_data(const Context* context, PMessage& message);
void set_shared_data(const Context* context, const PMessage& message);
