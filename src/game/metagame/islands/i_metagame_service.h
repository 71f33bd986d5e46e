// Interfaces of the MetagameService, which shows an island between levels.
#pragma once
#include <functional>

#include "game/core/listeners/event_list.h"

namespace QIV::Metagame {

class IIslandService;
class IslandData;
class MetaGameElementPools;
namespace UI {
class MetagameUI;
}

/// The state of the intro zoom. Loading an island sets Start, and Zooming begins when the loading screen
/// hides.
enum class CameraZoom { Start = 0, Zooming = 10, Finished = 20 };

class IMetagameService {
 public:
  using Action = std::function<void()>;
  virtual ~IMetagameService() = default;

  /// The island screen; null before Initialize.
  virtual UI::MetagameUI* UI() const = 0;
  /// Call these listeners to run the welcome chain, which opens a popup if one is due.
  virtual EventList<>& OnMetagameReadyForInteraction() = 0;
  virtual EventList<IIslandService&>& OnIslandInitialized() = 0;
  /// Called when the island's scene has begun to load.
  virtual EventList<Metagame::IslandData&>& OnIslandLoad() = 0;
  virtual EventList<Metagame::IslandData&>& OnIslandUnload() = 0;

  /// Travels to the island. If this island is unknown or locked, travels to the first one instead. `onDone`
  /// must hide the loading screen. If the bundle can't be loaded, the old island stays, the loading screen
  /// hides, and `onDone` isn't called.
  virtual void LoadIsland(int islandIndex, bool showLoadingScreen, Action onDone) = 0;
  /// LoadIsland behind the loading screen, which hides when the island is there.
  virtual void TravelTo(int islandIndex) = 0;
  virtual void ReloadIsland() = 0;

  virtual bool UpdateLivesTimer() const = 0;
  virtual void SetUpdateLivesTimer(bool value) = 0;
  virtual void CheckPetShopHighlighter() = 0;
};

class IMetagameServiceForUI {
 public:
  virtual ~IMetagameServiceForUI() = default;
  virtual EventList<Metagame::IslandData&>& OnIslandLoad() = 0;
  virtual EventList<IIslandService&>& OnIslandInitialized() = 0;
  /// The island that is shown or being loaded; null before the first.
  virtual Metagame::IslandData* IslandData() const = 0;
  virtual CameraZoom StartMetagameCameraZoomState() const = 0;
  virtual MetaGameElementPools& MetagameElementsPool() const = 0;
  /// Opens the pre-game screen of the next standard level, or the end-of-content screen.
  virtual void StartLevel() = 0;
};

}  // namespace QIV::Metagame
