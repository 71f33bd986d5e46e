// A control that shows the chosen option. A tap opens a list of all options.
#pragma once
#include <string>

#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"

namespace Engine {

/// The value is the option's index. In content, make the list inactive, and give it its greatest height. With
/// few options, the list gets smaller. Put a single item into the list: the dropdown copies it for each
/// option.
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
  float most = 0;  // the greatest height of the list
};

}  // namespace Engine
