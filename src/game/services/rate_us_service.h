// Decides when to ask the player for a rating, and opens the game's store page.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"

namespace com::kvib::lib::rateus {

/// The title data "rateUsConfig".
struct RateUsConfigVO {
  static void Describe(Engine::Description<RateUsConfigVO>& d) {
    using C = RateUsConfigVO;
    d.Fields<&C::initialLevel, &C::additionalDelay, &C::androidLink, &C::iOSLink>();
  }
  int initialLevel = 0;     // the game first asks for a rating after this level, counted from 1
  int additionalDelay = 0;  // levels until the game asks again; below 1: it never asks again
  std::string androidLink, iOSLink;
};

class RateUsService : public Vexo::Singleton<RateUsService> {
 public:
  /// Called when it is time to ask for a rating. The rate-us dialog then opens.
  EventList<> OnRateUsDue{1};

  /// Called at every import of title data. Copies the configuration into the backend settings.
  void Initialize();
  /// Called after a level. Calls OnRateUsDue if it is time to ask.
  void ShowRateUsPopup();
  /// Opens the game's page in the store. After that, the player is no longer asked for a rating.
  void OpenMarketPage();
  const std::string& GetMarketURL() const;
};

}  // namespace com::kvib::lib::rateus

namespace QIV {
using com::kvib::lib::rateus::RateUsService;
}
