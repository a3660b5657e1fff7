#include "framework/objects/context.h"

#include "framework/buffer.h"
#include "framework/threads/looper.h"

#include <gtest/gtest.h>

namespace {

struct Part : Context {
    int32_t option = 0;

    Part(Context* parent, const char* name) : Context(parent, name)
    {
        RegisterSettingInt32(option, "option", 5);
        LoadRegisteredSettings(this);
    }
    ~Part() override { SaveRegisteredSettings(this); }
};

std::string names(const Context& context)
{
    std::string names;
    for (Context* child : context.Children())
        names += child->Name().View();
    return names;
}

}

TEST(Context, SortsItsChildrenByPriority)
{
    Context root(nullptr, "root");
    auto* a = new Context(&root, "a");
    auto* b = new Context(&root, "b");
    auto* c = new Context(&root, "c");
    auto* d = new Context(&root, "d");
    EXPECT_EQ(names(root), "abcd");
    b->SetPriority(10);
    d->SetPriority(5);
    EXPECT_EQ(names(root), "acbd");
    a->SetPriority(50);
    EXPECT_EQ(names(root), "acbd");
    c->SetPriority(60);
    EXPECT_EQ(names(root), "cabd");
    delete d;
    EXPECT_EQ(names(root), "cab");
}

TEST(Context, KeepsSettingsUnderTheNamesOfItsParts)
{
    PMessage settings;
    for (int run = 0; run < 3; run++) {
        Context root(nullptr, "root");
        root.UseSettings(&settings);
        auto* part = new Part(&root, "part");
        auto* inner = new Part(part, "inner");
        EXPECT_EQ(part->option, 5 + run);
        EXPECT_EQ(inner->option, 5 + 2 * run);
        part->option += 1;
        inner->option += 2;
        if (run == 1)
            root.SaveSettings(&settings);
    }
    EXPECT_EQ(settings.CountData("part"), 1);
    EXPECT_EQ(settings.FindMessage("part")->FindMessage("inner")->GetInt32("option"), 11);
}

TEST(Context, CopiesTheSettingsOfARoot)
{
    Part root(nullptr, "root");
    Part* silent = new Part(&root, "silent");
    silent->SetStoresSettings(false);
    new Part(&root, "part");
    PMessage saved;
    root.option = 7;
    root.SaveSettings(&saved);
    EXPECT_EQ(saved.GetInt32("option"), 7);
    EXPECT_EQ(saved.FindMessage("part")->GetInt32("option"), 5);
    EXPECT_EQ(saved.CountData("silent"), 0);
}

TEST(Context, DetachesChildrenThatOthersOwn)
{
    PMessage settings;
    auto root = std::make_unique<Context>(nullptr, "root");
    root->UseSettings(&settings);
    Part owned(root.get(), "owned");
    owned.SetPriority(9);
    Part inner(&owned, "inner");
    inner.SetPriority(9);
    new Part(root.get(), "deleted");
    owned.option = 8;
    inner.option = 9;
    root.reset();
    EXPECT_EQ(owned.Parent(), nullptr);
    EXPECT_EQ(inner.Parent(), nullptr);
    EXPECT_EQ(settings.FindMessage("owned")->GetInt32("option"), 8);
    EXPECT_EQ(settings.FindMessage("owned")->FindMessage("inner")->GetInt32("option"), 9);
    EXPECT_EQ(settings.FindMessage("deleted")->GetInt32("option"), 5);
}

TEST(Context, ReadsStoredBytes)
{
    Context context(nullptr, "context");
    PBuffer buffer;
    buffer.WriteInt32(1);
    EXPECT_EQ(context.ReadBufferField("state", buffer), -1);
    EXPECT_EQ(buffer.Position(), 4);
    context.Settings().AddData("state", fourcc("PBUF"), 3, "abc");
    EXPECT_EQ(context.ReadBufferField("state", buffer), 0);
    EXPECT_EQ(buffer.Size(), 3);
    EXPECT_EQ(buffer.Position(), 3);
    context.Settings().ReplaceData("state", fourcc("PBUF"), 0, nullptr);
    EXPECT_EQ(context.ReadBufferField("state", buffer), 0);
    EXPECT_EQ(buffer.Size(), 0);
}

TEST(Context, AddsAMissingTextInPlaceOfOtherTypes)
{
    Context context(nullptr, "context");
    context.Settings().AddInt32("text", 1);
    EXPECT_EQ(settings_get_string(&context, "text", nullptr), nullptr);
    EXPECT_STREQ(settings_get_string(&context, "text", "default"), "default");
    EXPECT_STREQ(settings_get_string(&context, "text", "other"), "default");
    EXPECT_EQ(context.Settings().CountData("text"), 1);
}

TEST(Context, SharesDataWithItsNamesakes)
{
    Context root(nullptr, "root");
    Context* first = new Context(&root, "field");
    Context* second = new Context(&root, "field");
    PMessage message(1);
    set_shared_data(first, message);
    get_shared_data(second, message);
    EXPECT_EQ(message.what, 1u);

    root.Settings();
    set_shared_data(first, PMessage(2));
    get_shared_data(second, message);
    EXPECT_EQ(message.what, 2u);
    EXPECT_EQ(root.Settings().FindMessage("field_shared")->what, 2u);
}

TEST(Context, HandlesCommandsItselfWithoutALooper)
{
    Context context(nullptr, "context");
    EXPECT_FALSE(context.PostMessage(PMessage(1)));
    context.on_command = [](Context*, PMessage* message) { return message->what == 1; };
    EXPECT_TRUE(context.PostMessage(PMessage(1)));
    EXPECT_FALSE(context.PostMessage(PMessage(2)));
}

TEST(ThreadsContext, PostsToItsLooperAndQuitsIt)
{
    struct Listener : PLooper {
        std::atomic<uint32_t>& last;
        PEvent handled;

        explicit Listener(std::atomic<uint32_t>& log) : last(log)
        {
            auto handle = [](void* argument, PMessage* message) {
                auto* self = static_cast<Listener*>(argument);
                self->last = message->what;
                self->handled.Signal();
                return true;
            };
            AddMessageHandler(any_message, handle, this);
        }
        ~Listener() override { last = 0; }
    };

    std::atomic<uint32_t> last = 1;
    {
        Context context(nullptr, "context");
        context.on_command = [](Context*, PMessage*) { return false; };
        auto* looper = new Listener(last);
        context.SetLooper(looper);
        looper->Run();
        EXPECT_TRUE(context.PostMessage(PMessage(2)));
        looper->handled.Wait();
        EXPECT_EQ(last, 2u);
    }
    EXPECT_EQ(last, 0u);
}

TEST(ThreadsContext, QuitsItsAuxiliaryLooper)
{
    struct Helper : PLooper {
        std::shared_ptr<int> life = std::make_shared<int>();
    };
    auto* looper = new Helper;
    std::weak_ptr<int> life = looper->life;
    looper->Run();
    Context(nullptr, "context").SetAuxiliaryLooper(looper);
    EXPECT_TRUE(life.expired());
}
