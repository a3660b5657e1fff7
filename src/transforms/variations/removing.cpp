#include "transforms/variations/removing.h"

#include "transforms/variations/note_selection.h"

#include <algorithm>

namespace {

constexpr ParameterRow selection_row(std::string_view caption)
{
    return variation_choice("selection", caption, 1)
        .Flags(ParameterFlag::has_dependents)
        .Help("Note selection\nThere are several ways\nnotes can be selected.");
}

constexpr ParameterRow argument_row(std::string_view caption, float highest)
{
    return variation_number("parameter", caption, 0, highest, 0)
        .Help("Index or time depending on the\nnote selection condition.");
}

enum SelectionParameter { selection_choice, selection_argument };
constexpr ParameterDescription remove_note_parameters[] = {
    selection_row("Selection|All|Nth note:|Nth event:|Before time:|After time:|Even beats|Odd beats|"
                  "Random notes:|Random times:|Shortest note|Longest note|All shortest notes|"
                  "All longest notes|Notes on whole beats|Notes between beats"),
    argument_row("Value", 99).Ends("0", "99"),
};
constexpr ParameterDescription double_note_parameters[] = {
    selection_row("Selection|All|Nth note:|Nth event:|Before time:|After time:|Even beats|Odd beats|"
                  "Random note|Random time|Shortest note|Longest note|All shortest notes|"
                  "All longest notes|Notes on whole beats|Notes between beats"),
    argument_row("Parameter", 32).Ends("0", "32"),
};

enum ShortNotesParameter { shortest_length, thins_chords };
constexpr ParameterDescription short_notes_parameters[] = {
    variation_number("length", "Min.Length", 0, 128, 0)
        .Format("%.0f/1024")
        .Ends("0", "1/8")
        .Middle("1/16")
        .Help("Minimum note length in 1/1024 increments.\n(1/8th = 128/1024)"),
    variation_switch("removesh", "Remove Shortest Note At Identical Position", false),
};

TArray<int> selected_notes(const PhraseController& controller, const PhraseInstance& instance,
    VariationMode mode, rnd_context& random)
{
    ParameterValues values(controller, instance.position);
    auto selection = static_cast<NoteSelection>(values.Int(selection_choice));
    TArray<int> indices;
    select_notes(instance, selection, values.Int(selection_argument), indices, mode, &random);
    return indices;
}

void remove_note_variation_function(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters&)
{
    rnd_context random = ensure_parameter_seed(controller, 0);
    instance.events.RemoveAtIndices(selected_notes(controller, instance, VariationMode::phrase, random));
}

void remove_note_on_track(PhraseController& controller, VariationRange& range, const controller_parameters&)
{
    rnd_context random = ensure_parameter_seed(controller, 0);
    for (PhraseInstance* instance : range.Phrases())
        instance->events.RemoveAtIndices(selected_notes(controller, *instance, VariationMode::track, random));
}

void double_note_variation_function(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters&)
{
    rnd_context random = ensure_parameter_seed(controller, 0);
    TArray<int> indices = selected_notes(controller, instance, VariationMode::phrase, random);
    std::ranges::sort(indices, std::greater());

    TArray<PhraseNoteEvent> second_halves;
    second_halves.Reserve(indices.Count());
    for (int index : indices) {
        PhraseNoteEvent& event = instance.events.events[index];
        event.length >>= 1;
        second_halves.Add(event).start = event.End();
    }
    instance.events.InsertAll(std::move(second_halves));
}

void remove_short_notes_variation_function(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters&)
{
    auto remove = [&](NoteSelection selection, int argument) {
        TArray<int> indices;
        if (select_notes(instance, selection, argument, indices, VariationMode::phrase, nullptr) > 0)
            instance.events.RemoveAtIndices(indices);
    };
    ParameterValues values(controller, instance.position);
    remove(NoteSelection::shorter_than, values.Int(shortest_length));
    if (values.Float(thins_chords) != 0)
        remove(NoteSelection::shortest_of_chords, 0);
}

}

void remove_note_variation_describe(PhraseController& controller)
{
    controller.name = "Remove Note";
    controller.help =
        "Removes note(s) from the phrase. Specify the\nselection criteria and parameter (note or time).";
    controller.flags = PhraseController::track_wide | PhraseController::uses_seeds;
    controller.AddParameters(remove_note_parameters);
    controller.process = remove_note_variation_function;
    controller.process_range = remove_note_on_track;
}

void double_note_variation_describe(PhraseController& controller)
{
    controller.name = "Double Note";
    controller.help = "Makes two notes of one. Specify the\nselection kind and parameter (note or time).";
    controller.flags = PhraseController::uses_seeds;
    controller.AddParameters(double_note_parameters);
    controller.process = double_note_variation_function;
}

void remove_short_notes_variation_describe(PhraseController& controller)
{
    controller.name = "Remove Short Notes";
    controller.help = "Removes too short notes from the phrase.\n"
                      "You can specify the minimum length from zero to 1/8th note.";
    controller.flags = PhraseController::track_wide | PhraseController::uses_seeds;
    controller.AddParameters(short_notes_parameters);
    controller.process = remove_short_notes_variation_function;
    controller.process_range = process_each_phrase<remove_short_notes_variation_function>;
}
