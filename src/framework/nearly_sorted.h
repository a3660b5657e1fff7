#pragma once

#include <algorithm>
#include <functional>
#include <vector>

// Gives what std::stable_sort gives. When most items lie near their places, as the ends of notes do that are
// in order of their starts, it takes one pass and no memory.
template <typename T, typename Less = std::less<>>
void sort_nearly_sorted(std::vector<T>& items, Less less = {})
{
    constexpr std::ptrdiff_t moves_per_item = 12; // beyond that merging is quicker
    constexpr std::ptrdiff_t spare_moves = 1000;

    std::ptrdiff_t moves_left = spare_moves;
    for (auto next = items.begin(); next != items.end(); ++next) {
        T item = std::move(*next);
        auto place = next;
        for (; place != items.begin() && less(item, place[-1]); --place)
            *place = std::move(place[-1]);
        *place = std::move(item);

        moves_left += moves_per_item - (next - place);
        if (moves_left < 0)
            return std::stable_sort(items.begin(), items.end(), less);
    }
}
