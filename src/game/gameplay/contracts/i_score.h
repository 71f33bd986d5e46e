// The score of the running level, for the screens that show it.
#pragma once
#include "game/core/listeners/event_list.h"

namespace QIV::Gameplay {

class IScore {
 public:
  virtual ~IScore() = default;
  virtual EventList<int /*score*/>& OnScoreUpdated() = 0;
  virtual int CurrentScore() const = 0;
};

}  // namespace QIV::Gameplay
