// Behaviours for the gallery pages "Text" and "Languages".
#include "engine/ui/text.h"

#include <cstdio>

#include "engine/text/terms.h"

namespace Gallery {

using namespace Engine;

/// Shows a new number in its object's Text in every frame.
class Counting : public Behaviour {
 public:
  static void Describe(Description<Counting>& d) { d.Base<Behaviour>(); }
  void Update() override {
    ++number;
    char text[24];
    std::snprintf(text, sizeof text, "%d,%03d", number / 1000, number % 1000);
    Get<Text>()->Set(text);
  }

 private:
  int number = 12345;
};

class Speaker : public Behaviour {
 public:
  static void Describe(Description<Speaker>& d) { d.Base<Behaviour>().Operations<&Speaker::Speak>(); }
  void Speak(int number) {
    Terms::SetLanguage(Terms::Languages()[static_cast<std::size_t>(number)], /*code=*/"", /*remember=*/false);
  }
};

ENGINE_REGISTER(Counting, Speaker);

}  // namespace Gallery
