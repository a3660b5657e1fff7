#pragma once

#include "framework/array.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class MidiEventSink;
class PBuffer;

struct CurvePoint {
    enum Shape : uint8_t { power, s_curve, eased_arrival, jump, eased_departure, hold, reversed_power };

    int position = 0; // ticks from the start of what the curve belongs to
    float value = 0;
    float shape_parameter = 1; // the exponent of the power shapes
    uint8_t shape = power; // how the value gets from this point to the next
    uint8_t point_flag = 0; // free for the curve's owner; not stored

    bool operator==(const CurvePoint&) const = default;
};

// Where a note was and where it is now, in ticks: curves are stretched between such anchors to follow the
// notes.
struct CurveAnchor {
    int old_position;
    int new_position;
};

// A value that changes over time: a parameter of a generator, or what a MIDI controller is sent.
// Values for MIDI go from 0 to 1. Points are normally in order of position; some generators keep records of
// their own in them, so copies and stored curves keep whatever order there is.
class MIDICCCurve {
public:
    // Kinds besides 0 to 127, which are control changes. Every other one plays nothing.
    static constexpr int8_t pitch_bend = -128;
    static constexpr int8_t unwarped = -127; // stays when notes and the other curves of its list move
    static constexpr int8_t channel_pressure = -125;
    static constexpr int8_t polyphonic_pressure = -124;
    static constexpr int8_t parameter = -3;
    static constexpr int8_t fraction = -2;

    // Bits of mode_flags
    static constexpr uint8_t constant = 1; // plays constant_value in place of the points
    static constexpr uint8_t send_pending = 4; // the next playing begins with the value in force

    // Values of `sampling`: how densely values are sent. Smaller ones mean every 2^sampling ticks.
    static constexpr uint8_t adaptive_sampling = 16; // the steeper the curve, the more often
    static constexpr uint8_t double_sampling = 17; // twice as often as that
    static constexpr uint8_t quadruple_sampling = 18;

    explicit MIDICCCurve(int8_t curve_kind = -1);

    int8_t kind;
    uint8_t sampling;
    uint8_t mode_flags = 0;
    float constant_value = 1;
    uint8_t stored_byte = 1; // these two mean nothing to us, but are stored
    int stored_word = 100;

    // Points

    const TArray<CurvePoint>& Points() const { return points_; }
    void SetPoints(TArray<CurvePoint> points);

    // Behind the points that are already at that position. Gives the index.
    int InsertPointAt(int position, float value);
    int InsertPointAt(float value, int position) = delete; // the arguments are the wrong way round

    // Values

    // Before the first point its value holds, after the last point the last one's. 0 without points.
    float GetValueAt(int position) const;

    // The value from the first point to the last; none outside them.
    std::optional<float> GetValueInside(int position) const;

    struct Segment {
        int index; // of the last point at the position or before, else of the first; -1 without points
        bool inside; // the position lies from that point up to the next one
    };
    Segment FindSegment(int position) const;

    struct ValueRange {
        int highest; // of the MIDI message; the lowest is 0
        int partner; // the controller that takes the low seven bits, or 0
    };
    ValueRange GetValueRange() const;

    // Following notes that move

    // Moves the points along with the anchors, which are in order. Every warp starts from the points as they
    // were before the first one.
    void SavePointsAndWarp(const TArray<CurveAnchor>& anchors);
    void RestoreSavedPoints();

    // Playing

    // Sends the curve as MIDI messages from tick `from` to tick `to`, both included, in place of the sink's
    // messages of this kind there. `offset` is the tick at which the curve's owner starts.
    void EmitEvents(int offset, int from, int to, MidiEventSink& sink);

    // Computes the values to be sent. Call it after changing points, so that EmitEvents needn't allocate.
    void RenderSamples();

    // Storing. Points that are warped are stored as they were before. Reading gives 0 or -1.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    struct Sample {
        int position;
        float value;
    };

    bool IsPlayed() const;
    void Send(int tick, float value, MidiEventSink& sink) const;
    template <typename Visit> void ForEachSample(int offset, int from, int to, Visit visit);
    template <typename Visit> void ForEachGridSample(int offset, int from, int to, Visit visit) const;

    TArray<CurvePoint> points_;
    std::optional<TArray<CurvePoint>> saved_points_;
    TArray<Sample> samples_;
    bool samples_valid_ = false;
};

// The curves of a note, a phrase or a track. As large as a pointer, and free while there are none; a copy has
// curves of its own, or none when none of them has a point.
// One thread changes a list. Another one may play it meanwhile, except during an assignment and the first
// Add.
class MIDICCCurveList {
public:
    MIDICCCurveList() = default;
    MIDICCCurveList(const MIDICCCurveList& other) : shared_(other.shared_ ? other.Copy() : nullptr) { }
    MIDICCCurveList(MIDICCCurveList&& other) noexcept = default;
    MIDICCCurveList& operator=(MIDICCCurveList other) noexcept
    {
        shared_.swap(other.shared_);
        return *this;
    }

    // No curve has a point.
    bool IsEmpty() const;

    int Count() const { return shared_ ? static_cast<int>(shared_->curves.size()) : 0; }
    const MIDICCCurve& operator[](int index) const { return shared_->curves[index]; }
    void Add(MIDICCCurve curve);

    // Playing: see MIDICCCurve.

    void EmitAll(int offset, int from, int to, MidiEventSink& sink);
    void RenderSamples();

    // For when playback starts or jumps: every curve sends its value in force first.
    void RequestStartValues();

    // Has every curve but the unwarped ones follow notes that moved, or take its own points back. Anchors
    // that lie within 128 ticks of the one before are left out.
    void RemapCurves(const TArray<CurveAnchor>& anchors);
    void RestoreCurves();

    // Reading gives 0 or -1. Of a damaged list it keeps the curves that stand before the damage.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    struct Shared {
        std::mutex lock;
        std::vector<MIDICCCurve> curves;
    };

    std::unique_ptr<Shared> Copy() const;
    std::vector<MIDICCCurve> CopyCurves() const;
    template <typename Change> void ChangeAside(Change change);

    std::unique_ptr<Shared> shared_;
};
