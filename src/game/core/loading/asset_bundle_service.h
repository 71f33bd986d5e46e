// Loads the islands' bundles and the shared bundles ("commons_…").
#pragma once
#include <map>
#include <optional>

#include "game/core/loading/asset_bundle_list.h"
#include "game/core/loading/loading_screen_progress_part.h"
#include "game/core/loading/web_request.h"
#include "game/core/time/duration.h"

namespace com::kvib::lib::assetbundle {

/// At the first start after an installation or update, checks all bundles, so that islands open fast later.
/// Bundles named "commons_…" are opened at every start of the game, and stay open.
class AssetBundleService : public Vexo::LoadingScreenProgressPart {
 public:
  using Completion = Engine::Listener<Engine::Bundle*>;
  using Failure = Engine::Listener<webrequest::WebRequestErrorEnum, const std::string&>;

  static void Describe(Engine::Description<AssetBundleService>& d) {
    d.Base<LoadingScreenProgressPart>()
        .Fields<&AssetBundleService::fakeProgressDurationForStreamingAssetsLoading>();
  }

  void StartProgression() override { SetProgressState(ProgressStates::Progressing); }
  void Update() override;

  /// Calls `completion` with the bundle, or with null if there is no such bundle. If loading fails, calls
  /// `error` or, if that isn't set, `completion` with null.
  void LoadAssetBundle(const std::string& assetBundleName, const Completion& completion,
                       const Failure& error = {});
  /// Closes the bundle. Assets in use stay until they are released.
  void UnloadAssetBundleAssets(const std::string& assetBundleName);

  /// Returns 0 for an unknown bundle.
  int GetAssetBundleVersion(std::string_view assetBundleName) const;
  /// Returns null for an unknown bundle.
  const vo::AssetBundleVersionVO* GetAssetBundleVersionVoForBundleName(
      std::string_view assetBundleName) const;
  bool IsAssetBundleLoaded(const vo::AssetBundleVersionVO* assetBundle) const;

 protected:
  void ProgressionRestarted() override;

 private:
  /// A call of LoadAssetBundle whose bundle is still loading.
  struct BundleRequest {
    int id;
    std::string assetBundleName;
    Completion completion;
    Failure error;
  };
  void LoadVersionList();
  void OnVersionListLoaded(const std::string& text);
  void OnVersionListFailed(webrequest::WebRequestErrorEnum error, const std::string& text);

  /// Loads the next bundle of the list that needs it, or finishes if there is none left.
  void LoadNextBundle();
  /// Whether the bundle must be checked after an installation or update, stays open, or isn't cached yet.
  bool NeedsLoading(const vo::AssetBundleVersionVO& entry) const;
  void OnListedBundleLoaded(Engine::Bundle* bundle);
  void OnListedBundleFailed(webrequest::WebRequestErrorEnum error, const std::string& text);
  void ShowError(webrequest::WebRequestErrorEnum error, const std::string& file, const std::string& reason);
  void FinishLoading();

  BundleRequest RemoveRequest(int id);
  void OnRequestedBundleLoaded(int requestId, Engine::Bundle* bundle);
  void OnRequestedBundleFailed(int requestId, webrequest::WebRequestErrorEnum error, const std::string& text);

  Vexo::Duration fakeProgressDurationForStreamingAssetsLoading{1};  // the bar shows this, not real progress
  bool cachingSystemReady = false;
  std::optional<vo::AssetBundleListVO> assetBundleList;
  std::size_t assetBundleIndex = 0;
  std::map<std::string, std::shared_ptr<Engine::Bundle>, std::less<>> openBundles;
  std::vector<BundleRequest> requests;
  int lastRequestId = 0;
};

}  // namespace com::kvib::lib::assetbundle

namespace QIV {
using com::kvib::lib::assetbundle::AssetBundleService;
}
