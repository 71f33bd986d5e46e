/*
 * Collects the typed bytes as UTF-8 text and redraws the label after each change.
 */
#include "game/overlays/text_field.h"

#include "engine/input/input.h"
#include "engine/system/device.h"

namespace QIV::Overlays {

ENGINE_REGISTER(TextField);

void TextField::Enabled() {
  Engine::Device::ShowKeyboard(true);
  Show();
}
void TextField::Disabled() { Engine::Device::ShowKeyboard(false); }

void TextField::Update() {
  const std::string_view typed = Engine::Input::Typed();
  if (typed.empty()) return;
  for (const char byte : typed) {
    // Other control characters are dropped. The cast keeps bytes from 0x80 up, which are negative
    // where char is signed.
    if (byte == '\b')  // the backspace key
      EraseLastLetter();
    else if (static_cast<unsigned char>(byte) >= ' ')
      value += byte;
  }
  while (std::ssize(value) > mostBytes) EraseLastLetter();
  Show();
}

void TextField::Clear() {
  value.clear();
  Show();
}

void TextField::EraseLastLetter() {
  // For example, é is 0xC3 0xA9. The loop removes 0xA9, and the last pop_back removes 0xC3.
  const auto continuesLetter = [](char byte) { return (byte & 0xc0) == 0x80; };  // in UTF-8
  while (!value.empty() && continuesLetter(value.back())) value.pop_back();
  if (!value.empty()) value.pop_back();
}

void TextField::Show() {
  // The cursor is only in the label, never in `value`.
  label->Set(value + '|');
  hint->SetActive(value.empty());
}

}  // namespace QIV::Overlays
