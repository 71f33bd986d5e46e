// When the game asks to be rated, and the way to its store page.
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
  int initialLevel = 0;     // asked first after this level, counted from 1
  int additionalDelay = 0;  // then after every so many; below 1: never again
  std::string androidLink, iOSLink;
};

class RateUsService : public Vexo::Singleton<RateUsService> {
 public:
  /// The rate-us dialog shows itself when it hears this.
  EventList<> OnRateUsDue{1};

  /// At every import of title data: copies the configuration into the backend settings.
  void Initialize();
  /// After a level: tells OnRateUsDue if it is time to ask.
  void ShowRateUsPopup();
  /// Once it is open, the player is not asked again.
  void OpenMarketPage();
  const std::string& GetMarketURL() const;
};

}  // namespace com::kvib::lib::rateus

namespace QIV {
using com::kvib::lib::rateus::RateUsService;
}
