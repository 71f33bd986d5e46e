// Damaged copies of sound input, for readers that must survive anything.
#pragma once
#include <cstdlib>
#include <iterator>
#include <string>

#include "engine/base/random.h"

/// How many mutations each reader gets. PUFFLEWICK_MUTATIONS=100000 is for a run under the sanitizers.
inline int MutationCount() {
  const char* wanted = std::getenv("PUFFLEWICK_MUTATIONS");
  return wanted ? std::atoi(wanted) : 1000;
}

/// Makes one to three changes: of a byte, a stretch, or a whole word, which mostly leaves JSON readable.
inline std::string Mutated(std::string text, Engine::Random& random) {
  static const char* const words[] = {"-1",          "0",
                                      "1e999",       "99999999999999999999",
                                      "2147483648",  "1.5",
                                      "null",        "true",
                                      "[]",          "{}",
                                      "\"\"",        "[[1],{}]",
                                      "\"\\u0000\"", "\"'; DROP TABLE accounts; --\""};
  constexpr const char* separators = "{}[],:=&\n ";
  for (int changes = random.Int(1, 4); changes > 0 && !text.empty(); --changes) {
    const std::size_t at = random.Int(0, static_cast<int>(text.size()));
    switch (random.Int(0, 8)) {
      case 0: text[at] = static_cast<char>(random.Int(0, 256)); break;
      case 1: text.erase(at, random.Int(1, 12)); break;
      case 2:
        text.insert(at, text.substr(random.Int(0, static_cast<int>(text.size())), random.Int(1, 24)));
        break;
      case 3: text.resize(text.size() - at / 4); break;
      default: {
        const std::size_t start = text.find_first_of(":=", at);
        if (start == text.npos) break;
        const std::size_t end = std::min(text.find_first_of(separators, start + 1), text.size());
        text.replace(start + 1, end - start - 1, words[random.Int(0, std::size(words))]);
      }
    }
  }
  return text;
}
