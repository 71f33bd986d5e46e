// Shows what is chosen, and the rest on a tap.
#pragma once
#include <string>

#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"

namespace Engine {

/// The value is the number of the option. Its list is closed at first, and as high as it may get; the item in
/// it is copied for each option.
class Dropdown : public ValueControl<int> {
 public:
  static void Describe(Description<Dropdown>& d);

  const std::vector<std::string>& Options() const { return options; }
  void SetOptions(std::vector<std::string> value);
  /// The text that shows the choice.
  Text* Caption() const { return caption.Get(); }

  void Open();
  void Close();
  bool IsOpen() const { return list && list->Active(); }
  void PointerClick(const Pointer&) override;
  void Disabled() override;

 protected:
  int Allowed(int wanted) const override;
  void Show() override;

 private:
  void OnItem(int option, bool);
  void FillList();
  void PlaceList();
  std::vector<std::string> options;
  Ref<Text> caption;
  Ref<SceneObject> list, item;
  float most = 0;  // how high the list may get
};

}  // namespace Engine
