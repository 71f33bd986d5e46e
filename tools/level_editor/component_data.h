// Comparing and copying the settings of bubble components, by their described fields.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::LevelEditorNew {

using Gameplay::BubbleComponentData;

/// Orders by Number(), descending: 1 when `a` has the smaller number.
int CompareTo(const BubbleComponentData& a, const BubbleComponentData& b);
/// Whether `other` is of the class of `data`, or of one derived from it, and the fields of that class are
/// equal. A record of the base class equals only itself.
bool CheckEquality(const BubbleComponentData& data, const BubbleComponentData* other);
/// Copies all fields that `data` has. Does nothing unless `from` is of the same class or one derived from it.
void SetSettings(BubbleComponentData& data, const BubbleComponentData* from);

}  // namespace QIV::LevelEditorNew
