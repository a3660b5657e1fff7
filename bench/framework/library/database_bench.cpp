#include "framework/library/database.h"

#include "framework/library/property_list.h"
#include "tests/temp_folder.h"

#include <benchmark/benchmark.h>

namespace {

// Reads chords as the chord library does.
class ChordLikeLibrary : public Database2 {
public:
    ChordLikeLibrary() : Database2(flat) { }

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override
    {
        Database2::ParseItem(item, record);
        auto notes = std::make_shared<std::vector<int>>();
        int note = 0;
        while (record.GetInt("notes", note, static_cast<int>(notes->size())) == 0)
            notes->push_back(note);
        PString short_name;
        record.GetText("shortname", short_name);
        record.GetText("name", item.name);
        item.payload = notes;
        return ItemResult::keep;
    }

    bool WriteItem(const DatabaseItem& item, PropertyList& record) override
    {
        record.AddString("name", item.name);
        for (int note : *item.Payload<std::vector<int>>())
            record.AddInt("notes", note);
        WriteAttributes(item, record, {"name", "notes"});
        return true;
    }
};

std::string chord_record(int number)
{
    return "name=\"Chord " + std::to_string(number)
        + "\"; shortname=\"M,Maj\"; notes=0,4,7,11,14; group2=\"Group\\" + std::to_string(number % 20)
        + "\"; creationdate=2024-05-01; creationdatetime=2024-05-01 10:00:00;\r\n";
}

constexpr int record_count = 10000;

}

static void LoadRecords(benchmark::State& state)
{
    TempFolder folder;
    std::string text = "# Ten thousand chords in one file, as text\r\n";
    for (int i = 0; i < record_count; i++)
        text += chord_record(i);
    folder.Write("Chords.lib", text);
    for (auto _ : state) {
        ChordLikeLibrary library;
        library.LoadFolder(folder.Path(), "*.lib");
        benchmark::DoNotOptimize(library.FindItem("chord 9999"));
    }
}
BENCHMARK(LoadRecords)->Unit(benchmark::kMillisecond);

static void LoadFilesOfOneRecord(benchmark::State& state)
{
    TempFolder folder;
    for (int i = 0; i < record_count; i++)
        folder.Write(std::to_string(i % 20) + "/" + std::to_string(i) + ".lib", chord_record(i));
    for (auto _ : state) {
        ChordLikeLibrary library;
        library.LoadFolder(folder.Path(), "*.lib");
        benchmark::DoNotOptimize(library.FindItem("chord 9999"));
    }
}
BENCHMARK(LoadFilesOfOneRecord)->Unit(benchmark::kMillisecond);

static void InsertAndSave(benchmark::State& state)
{
    TempFolder folder;
    std::string text;
    for (int i = 0; i < record_count; i++)
        text += chord_record(i);
    folder.Write("Chords.lib", text);
    ChordLikeLibrary library;
    library.UseFile(folder / "Chords.lib");
    library.LoadFolder(folder.Path(), "*.lib");
    for (auto _ : state) {
        auto item = std::make_unique<DatabaseItem>();
        item->name = "New";
        item->payload = std::make_shared<std::vector<int>>();
        benchmark::DoNotOptimize(library.InsertItem(std::move(item)));
    }
}
BENCHMARK(InsertAndSave)->Unit(benchmark::kMillisecond);
