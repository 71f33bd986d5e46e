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
  int NearestAllowed(int wanted) const override;
  void ShowValue() override;

 private:
  void FillList();
  void ChooseOption(int option, bool);
  void FitListHeight();
  void PlaceList(Canvas& canvas);
  std::vector<std::string> options;
  Ref<Text> caption;
  Ref<SceneObject> list, item;
  float maxListHeight = 0;  // the height that the list has in content
};

}  // namespace Engine
