#pragma once

#include "music/chords/chord.h"
#include "music/scales/scale.h"
#include "views/selectors/root_and_name.h"

class ChordTypePopup;

// How a chord selector reads.
struct ChordSelectorStyle {
    bool short_names = false; // "m7" for "Minor 7th"
    bool tells_of_splitting = false; // its help names the Ctrl+Alt-click of the chord track

    bool operator==(const ChordSelectorStyle&) const = default;
};

// Shows a chord as its root and its type, and lets the user change both. It holds copies of the chord and of
// the scale that spells and judges it. While Alt is held, presses go to the element below.
class UIChordController2 : public UIRootAndName {
public:
    explicit UIChordController2(ChordSelectorStyle style = {}); // C major, in the scale of C major

    // After each edit of the user's, with the notes built. It may set the chord again or delete the selector.
    std::function<void(UIChordController2&)> on_change;

    // An open pop-up follows these.
    const MyChord& GetChord() const { return chord_; }
    void SetChord(const MyChord& chord, TellOwner tell = TellOwner::no);
    const Scale& GetScale() const { return scale_; }
    void SetScale(const Scale& scale);
    void SetStyle(ChordSelectorStyle style);

    // The user's edits: they tell the owner.

    // To that of the library's chord with this name. An unknown name changes nothing.
    void SetChordType(std::string_view name);

    // Adds the tone that many semitones above the root, in place of its altered forms, or removes it. The
    // root stays. The chord is named after its new tones.
    void ToggleNote(int interval);

    PRect TypeArea() const { return NameArea(); }

    bool ContainsPoint(PPoint at) const override;
    void PrepareHelp(PPoint at) override;

private:
    void UpdateLabels() override;
    std::unique_ptr<UIElement> BuildRootPopup() override;
    std::unique_ptr<UIElement> BuildNamePopup() override;
    void StepRoot(int direction) override;
    void SwapMajorAndMinor() override;

    PString RootName(int root) const;
    void PickRoot(int root, int alteration);
    void Commit(MyChord edited);
    void ShowChord();

    MyChord chord_ = MyChord::Major();
    Scale scale_ = Scale::FromName("Major");
    ChordSelectorStyle style_;
    WeakElement<ChordTypePopup> type_popup_;
};
