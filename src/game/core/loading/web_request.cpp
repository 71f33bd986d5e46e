#include "game/core/loading/web_request.h"

#include "engine/assets/bundle.h"
#include "engine/scene/frame.h"
#include "game/core/loading/asset_bundle_list.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace com::kvib::lib::webrequest {

void AbstractWebRequest::Clear() {
  OnError.Clear();
  OnProgressChange.Clear();
  lastProgress = -1;
  elapsedTimeSinceLastProgressChange = 0;
  secondsUntilRequestTimeout = 10;
  isRequestTimedOut = isRunning = false;
}

void AbstractWebRequest::Begin() {
  Engine::Require(
      !std::exchange(isRunning, true),
      "There is still a webrequest running. You need to wait until it's done bevore you can start "
      "a new one!");
}

void AbstractWebRequest::Watch() { Vexo::ServiceLocator::GetRoutineService()->StartRoutine(Wait()); }

Engine::Routine AbstractWebRequest::Wait() {
  // Ends the request even if a listener throws or the routine is stopped.
  struct GiveBack {
    explicit GiveBack(AbstractWebRequest* request) : request(request) {}
    ~GiveBack() {
      if (request) request->End();
    }
    Engine::Ref<AbstractWebRequest> request;
  };
  const GiveBack atTheEnd(this);
  while (!Arrived() && !isRequestTimedOut) {
    CheckProgress();
    if (!isRequestTimedOut) co_await Engine::NextFrame();
  }
  if (!HasError()) CallDone();
}

void AbstractWebRequest::CheckProgress() {
  const float progress = ArrivedPart();
  if (progress > lastProgress) {
    elapsedTimeSinceLastProgressChange = 0;
    OnProgressChange.CallListeners(progress);
  } else if (progress == lastProgress && secondsUntilRequestTimeout > 0) {
    elapsedTimeSinceLastProgressChange += Engine::Frame::Delta();
    isRequestTimedOut = elapsedTimeSinceLastProgressChange >= secondsUntilRequestTimeout;
  }
  lastProgress = progress;
}

bool AbstractWebRequest::HasError() {
  if (isRequestTimedOut)
    OnError.CallListeners(WebRequestErrorEnum::ConnectionTimeOut, {});
  else if (!Fault().empty())
    OnError.CallListeners(WebRequestErrorEnum::WebRequestError, Fault());
  else if (IsResultEmpty())
    OnError.CallListeners(WebRequestErrorEnum::DownloadedResultIsNull, {});
  else
    return false;
  return true;
}

void WebRequest::Download(const std::string& url) {
  Begin();
  // No time limits here: CheckProgress gives up only when nothing arrives, so slow connections still work.
  transfer = Engine::HttpRequest::Start({.address = url, .secondsToConnect = 0, .secondsInAll = 0});
  Watch();
}

void WebRequest::Clear() {
  AbstractWebRequest::Clear();
  OnDone.Clear();
  transfer.Cancel();
  transfer = {};
}

void AssetBundleWebRequest::Download(const assetbundle::vo::AssetBundleVersionVO& assetBundleVersion,
                                     const std::string& url) {
  const bool room = Engine::BundleCache::Holds(url, assetBundleVersion.BundleHash) ||
                    IsEnoughDiskSpaceAvailable(assetBundleVersion.BundleSizeInKB);
  Begin();
  if (!room) {
    Engine::CatchAndLog(this, [&] { OnError.CallListeners(WebRequestErrorEnum::NotEnoughDiskSpace, {}); });
    End();
    return;
  }
  transfer = Engine::Bundle::Open(url, assetBundleVersion.BundleHash);
  Watch();
}

void AssetBundleWebRequest::Clear() {
  AbstractWebRequest::Clear();
  OnDone.Clear();
  transfer = {};
}

bool AssetBundleWebRequest::IsEnoughDiskSpaceAvailable(std::int64_t sizeInKB) {
  Engine::Require(Engine::BundleCache::Ready(), "The caching engine is not ready yet!");
  return static_cast<std::int64_t>(Engine::BundleCache::FreeSpace() / 1024) >= sizeInKB;
}

namespace {
constexpr int atFirst = 5;
struct Pools {
  Pools() {
    texts.Initialize([] { return std::make_unique<WebRequest>(); }, atFirst);
    bundles.Initialize([] { return std::make_unique<AssetBundleWebRequest>(); }, atFirst);
  }
  Vexo::PoolSystem::Pool<WebRequest> texts;
  Vexo::PoolSystem::Pool<AssetBundleWebRequest> bundles;
};
}  // namespace

WebRequest& WebRequestFactory::GetWebRequest() { return Engine::State::Get<Pools>().texts.Spawn(); }
AssetBundleWebRequest& WebRequestFactory::GetAssetBundleWebRequest() {
  return Engine::State::Get<Pools>().bundles.Spawn();
}

}  // namespace com::kvib::lib::webrequest
