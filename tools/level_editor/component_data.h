// Comparing and copying the settings of bubble components, by their described fields.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::LevelEditorNew {

using Gameplay::BubbleComponentData;

/// Returns 1 if `a` has the smaller Number(), -1 if `b` has it, and 0 if both are equal.
int CompareTo(const BubbleComponentData& a, const BubbleComponentData& b);
/// Whether `other` has the class of `data` or a derived one, and the same values in all fields that `data`
/// has. An object of class BubbleComponentData only equals itself.
bool CheckEquality(const BubbleComponentData& data, const BubbleComponentData* other);
/// Copies all fields that `data` has. Does nothing unless `from` is of the same class or one derived from it.
void SetSettings(BubbleComponentData& data, const BubbleComponentData* from);

}  // namespace QIV::LevelEditorNew
