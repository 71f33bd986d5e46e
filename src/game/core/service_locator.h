// Non-owning pointers to the services of the process. Null until a service has started.
#pragma once
#include "engine/base/state.h"
#include "engine/base/tracked.h"

namespace Vexo::Audio {
// These services are only declared here, so including this header doesn't pull in theirs. Code
// that calls a service through the returned pointer must include the service's own header.
class IAudioService;
}
namespace Vexo::Input {
class IEventInput;
}
namespace Vexo::FTUE {
class FTUEService;
}
namespace com::kvib::lib {
namespace assetbundle {
class AssetBundleService;
}
namespace notification {
class NotificationService;
}
namespace ads {
class AdService;
}
namespace routine {
class RoutineService;
}
}  // namespace com::kvib::lib
namespace QIV {
class CameraService;
class IGameService;
class LevelPlay;
namespace Backend {
class BackendService;
}
namespace Metagame {
class MetagameService;
class PetGraphicsPools;
}  // namespace Metagame
}  // namespace QIV
namespace Engine {
class Camera;
}

namespace Vexo {
namespace lib = com::kvib::lib;
class UIService;
class ILocalisationService;
class ILoadingScreen;
class ILetterBox;

// Each getter and setter pair names one type, and that type alone selects the slot they share.
// Everything is static, so there is no locator object to create or pass around. A getter never
// creates a service: callers must allow for null, as code can run before the setter was called.
class ServiceLocator {
 public:
  static Audio::IAudioService* GetAudioService() { return Get<Audio::IAudioService>(); }
  // The parameter is `auto*` so that an implementation can be passed as it is. The slot is still
  // chosen by the interface, IAudioService; if the implementation's type chose it, GetAudioService
  // would look in another slot and find nothing.
  static void SetAudioService(auto* service) { Set<Audio::IAudioService>(service); }
  static UIService* GetUIService() { return Get<UIService>(); }
  static void SetUIService(auto* service) { Set<UIService>(service); }
  static ILocalisationService* GetLocalizationService() { return Get<ILocalisationService>(); }
  static void SetLocalizationService(auto* service) { Set<ILocalisationService>(service); }
  static lib::assetbundle::AssetBundleService* GetAssetBundleService() {
    return Get<lib::assetbundle::AssetBundleService>();
  }
  static void SetAssetBundleService(auto* service) { Set<lib::assetbundle::AssetBundleService>(service); }
  static FTUE::FTUEService* GetFTUEService() { return Get<FTUE::FTUEService>(); }
  static void SetFTUEService(auto* service) { Set<FTUE::FTUEService>(service); }
  static lib::notification::NotificationService* GetNotificationService() {
    return Get<lib::notification::NotificationService>();
  }
  static void SetNotificationService(auto* service) { Set<lib::notification::NotificationService>(service); }
  static Input::IEventInput* GetInputService() { return Get<Input::IEventInput>(); }
  static void SetInputService(auto* service) { Set<Input::IEventInput>(service); }
  static lib::ads::AdService* GetAdService() { return Get<lib::ads::AdService>(); }
  static void SetAdService(auto* service) { Set<lib::ads::AdService>(service); }
  static lib::routine::RoutineService* GetRoutineService() { return Get<lib::routine::RoutineService>(); }
  static void SetRoutineService(auto* service) { Set<lib::routine::RoutineService>(service); }
  static ILoadingScreen* GetLoadingScreen() { return Get<ILoadingScreen>(); }
  static void SetLoadingScreen(auto* screen) { Set<ILoadingScreen>(screen); }
  static ILetterBox* GetLetterBox() { return Get<ILetterBox>(); }
  static void SetLetterBox(auto* box) { Set<ILetterBox>(box); }

 protected:
  // T must be exactly the type that was given to Set. Asking for a base or derived class of it
  // reads a different slot.
  template <class T>
  static T* Get() {
    return Engine::State::Get<Slot<T>>().service.Get();
  }
  template <class T, class S>
  static void Set(S* service) {
    // Replaces whatever the slot held before. The conversion from S to T is compiled for the
    // setter's caller, so the full definition of S must be known there, or the compiler can't tell
    // that it derives from T.
    Engine::State::Get<Slot<T>>().service = service;
  }
  template <class T>
  static void Set(std::nullptr_t) {
    Engine::State::Get<Slot<T>>().service = {};
  }

 private:
  // A distinct type for each T, which gives each service its own entry in Engine::State. It is
  // private, so derived locators reach the slots only through Get and Set.
  template <class T>
  struct Slot {
    Engine::Ref<T> service;
  };
};

}  // namespace Vexo

namespace QIV {

/// Adds the game's own root services.
class ServiceLocator : public Vexo::ServiceLocator {
 public:
  // Uses the inherited Get, and with it the base class's slots. A service set through either
  // locator is therefore found through both.
  static Backend::BackendService* GetBackendService() { return Get<Backend::BackendService>(); }
  static void SetBackendService(auto* service) { Set<Backend::BackendService>(service); }
  static CameraService* GetCameraService() { return Get<CameraService>(); }
  static void SetCameraService(auto* service) { Set<CameraService>(service); }
  static IGameService* GetGameService() { return Get<IGameService>(); }
  static void SetGameService(auto* service) { Set<IGameService>(service); }
  static LevelPlay* GetLevelPlay() { return Get<LevelPlay>(); }
  static void SetLevelPlay(auto* host) { Set<LevelPlay>(host); }
  static Metagame::MetagameService* GetMetagameService() { return Get<Metagame::MetagameService>(); }
  // Spelled with a capital G, unlike its getter, but both use the MetagameService slot.
  static void SetMetaGameService(auto* service) { Set<Metagame::MetagameService>(service); }
  static Metagame::PetGraphicsPools* GetPetGraphicsPools() { return Get<Metagame::PetGraphicsPools>(); }
  static void SetPetGraphicsPools(auto* pools) { Set<Metagame::PetGraphicsPools>(pools); }

  /// Returns the camera service's main camera, or else the scene's.
  static Engine::Camera* GetMainCamera();
};

}  // namespace QIV
