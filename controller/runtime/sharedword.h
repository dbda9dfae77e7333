// Words in shared memory that several tasks or processes work on. None of these waits, so any task may use them.
//
// They take addresses, because the words are fields of packed records. A word must be aligned all the same.
#pragma once

#include <type_traits>

namespace SharedWord {

// The word alone says how wide the access is.
template<typename Word>
using Bits = std::common_type_t<Word>;

template<typename Word>
inline Word load(const Word* word)
{
    return __atomic_load_n(word, __ATOMIC_SEQ_CST);
}

// Clears bits, then sets bits, in one step: what another task does to the others meanwhile isn't lost.
template<typename Word>
inline void changeBits(Word* word, Bits<Word> clear, Bits<Word> set)
{
    const auto changed = [=](Word bits) { return static_cast<Word>((bits & ~clear) | set); };
    Word old = load(word);
    // Most calls change nothing, and then need no locked access.
    while (changed(old) != old
           && !__atomic_compare_exchange_n(word, &old, changed(old), true, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST)) { }
}

template<typename Word>
inline void toggleBits(Word* word, Bits<Word> mask)
{
    __atomic_fetch_xor(word, mask, __ATOMIC_SEQ_CST);
}

} // namespace SharedWord
