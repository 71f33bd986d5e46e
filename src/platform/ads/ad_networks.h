// Interfaces for two ad networks. They answer in a later frame, never immediately.
#pragma once
#include <string>
#include <vector>

#include "engine/base/answer.h"
#include "engine/describe/names.h"
#include "platform/provided.h"

namespace Platform {

enum class AdOrientation { Portrait, Landscape, All };
Engine::Enum<AdOrientation::Portrait, AdOrientation::All> Names(AdOrientation);

/// Loads ads on request. Reports that an ad has closed, but not whether it was watched.
class IZoneAdNetwork {
 public:
  struct Zone {
    std::string identifier{};  // may be empty
    bool enabled = true;
  };
  /// A loaded ad, which can be shown once.
  struct Ad {
    std::string zoneId{};
  };
  class Listener {
   public:
    /// `zones` are in the order of Configure's `zoneIds`.
    virtual void OnConfigurationCompleted(const std::vector<Zone>& zones) = 0;
    /// Each request ends with OnRequestSucceeded or OnRequestFailed. OnRequestFailed doesn't name the zone,
    /// so request only one ad at a time.
    virtual void OnRequestSucceeded(const Ad& ad) = 0;
    virtual void OnRequestFailed() = 0;
    virtual void OnClosed(const Ad& ad) = 0;

   protected:
    ~Listener() = default;
  };

  virtual ~IZoneAdNetwork() = default;
  virtual void Configure(const std::string& appId, AdOrientation orientation,
                         const std::vector<std::string>& zoneIds, Engine::Ref<Listener> listener) = 0;
  virtual void RequestInterstitial(const std::string& zoneId) = 0;
  virtual void Show(const Ad& ad) = 0;

  /// See EmbeddedAds.
  static std::unique_ptr<IZoneAdNetwork> Embedded();
};

enum class AdResult { Failed, Skipped, Finished };

/// Loads ads by itself: the game doesn't need to request them.
class IVideoAdNetwork {
 public:
  virtual ~IVideoAdNetwork() = default;
  virtual bool IsSupported() const = 0;
  virtual void Initialize(const std::string& gameId) = 0;
  virtual bool IsInitialized() const = 0;
  virtual bool IsReady(const std::string& placementId) const = 0;
  virtual void Show(const std::string& placementId, Engine::Answer<AdResult> then) = 0;

  /// See EmbeddedAds.
  static std::unique_ptr<IVideoAdNetwork> Embedded();
};

}  // namespace Platform
