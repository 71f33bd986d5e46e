// Comparing and copying the settings of bubble components, by their described fields.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::LevelEditorNew {

using Gameplay::BubbleComponentData;

/// Orders by Number(), descending: 1 when `a` has the smaller number.
int CompareTo(const BubbleComponentData& a, const BubbleComponentData& b);
/// Whether `other` has the class of `data` or a derived one, and the same values in the fields of that class.
/// An object of class BubbleComponentData only equals itself.
bool CheckEquality(const BubbleComponentData& data, const BubbleComponentData* other);
/// Copies all fields that `data` has. Does nothing unless `from` is of the same class or one derived from it.
void SetSettings(BubbleComponentData& data, const BubbleComponentData* from);

}  // namespace QIV::LevelEditorNew
