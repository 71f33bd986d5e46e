/*
 * Runs downloads on pooled request objects and reports their results through listeners. Download
 * starts a transfer, then a routine polls it once a frame until it is done or stalls, calls either
 * the error or the done listeners, and gives the request back to its pool, where it is cleared for
 * the next user. Callers must therefore register their listeners before Download, which may report
 * before it returns.
 */
#include "game/core/loading/web_request.h"

#include "engine/assets/bundle.h"
#include "engine/scene/frame.h"
#include "game/core/loading/asset_bundle_list.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace com::kvib::lib::webrequest {

// Pooled requests are reused, so whatever a caller has registered or set must go, or the next
// caller would inherit it.
void AbstractWebRequest::Clear() {
  OnError.Clear();
  OnProgressChange.Clear();
  lastProgress = -1;  // so that even a progress of 0 is new
  elapsedTimeSinceLastProgressChange = 0;
  secondsUntilRequestTimeout = 10;  // until SetSecondsUntilRequestTimeout is called
  isRequestTimedOut = isRunning = false;
}

void AbstractWebRequest::MarkAsRunning() {
  Engine::Require(
      !isRunning,
      "There is still a webrequest running. You need to wait until it's done bevore you can start "
      "a new one!");
  isRunning = true;
}

void AbstractWebRequest::StartWaiting() {
  Vexo::ServiceLocator::GetRoutineService()->StartRoutine(WaitForTransfer());
}

Engine::Routine AbstractWebRequest::WaitForTransfer() {
  // Returns the request to its pool, even if a listener throws or the routine is stopped.
  struct ReturnAtEnd {
    explicit ReturnAtEnd(AbstractWebRequest* request) : request(request) {}
    ~ReturnAtEnd() {
      if (request) request->ReturnToPool();
    }
    Engine::Ref<AbstractWebRequest> request;
  };
  const ReturnAtEnd returnAtEnd(this);
  while (!IsTransferDone() && !isRequestTimedOut) {
    CheckProgress();
    if (!isRequestTimedOut) co_await Engine::NextFrame();
  }
  if (!HasError()) CallDoneListeners();  // HasError has reported the error, if any
}

/// Reports progress, and notices when there has been none for too long.
void AbstractWebRequest::CheckProgress() {
  const float progress = TransferProgress();
  if (progress > lastProgress) {
    elapsedTimeSinceLastProgressChange = 0;
    OnProgressChange.CallListeners(progress);
  } else if (progress == lastProgress && secondsUntilRequestTimeout > 0) {  // 0 waits for ever
    // With the default of 10 and frames of 0.5 seconds, 20 frames with unchanged progress end the
    // request. A gain sets the sum back to 0; a fall in progress leaves it as it is.
    elapsedTimeSinceLastProgressChange += Engine::Frame::Delta();
    isRequestTimedOut = elapsedTimeSinceLastProgressChange >= secondsUntilRequestTimeout;
  }
  lastProgress = progress;
}

/// If the transfer has failed, also reports the error.
bool AbstractWebRequest::HasError() {
  // The time-out comes first because the transfer is then unfinished, and the empty result last
  // because a failed transfer may have no result either.
  if (isRequestTimedOut)
    OnError.CallListeners(WebRequestErrorEnum::ConnectionTimeOut, {});
  else if (!TransferError().empty())
    OnError.CallListeners(WebRequestErrorEnum::WebRequestError, TransferError());
  else if (IsResultEmpty())
    OnError.CallListeners(WebRequestErrorEnum::DownloadedResultIsNull, {});
  else
    return false;
  return true;
}

void WebRequest::Download(const std::string& url) {
  MarkAsRunning();
  // No time limits here: CheckProgress gives up only when nothing arrives, so slow connections still work.
  transfer = Engine::HttpRequest::Start({.address = url, .secondsToConnect = 0, .secondsInAll = 0});
  StartWaiting();
}

void WebRequest::Clear() {
  AbstractWebRequest::Clear();
  OnDone.Clear();
  // After a time-out the transfer is still under way and has to be stopped.
  transfer.Cancel();
  transfer = {};
}

void AssetBundleWebRequest::Download(const assetbundle::vo::AssetBundleVersionVO& assetBundleVersion,
                                     const std::string& url) {
  const bool hasSpace = Engine::BundleCache::Holds(url, assetBundleVersion.BundleHash) ||
                        IsEnoughDiskSpaceAvailable(assetBundleVersion.BundleSizeInKB);
  MarkAsRunning();
  // No transfer has been started, so no routine will return the request. That happens here, after
  // the listeners, whose exceptions must not prevent it.
  if (!hasSpace) {
    Engine::CatchAndLog(this, [&] { OnError.CallListeners(WebRequestErrorEnum::NotEnoughDiskSpace, {}); });
    ReturnToPool();
    return;
  }
  transfer = Engine::Bundle::Open(url, assetBundleVersion.BundleHash);
  StartWaiting();
}

void AssetBundleWebRequest::Clear() {
  AbstractWebRequest::Clear();
  OnDone.Clear();
  // Drops the request's hold on the bundle, so a listener that wants to keep it must have taken
  // its own share during OnDone.
  transfer = {};
}

bool AssetBundleWebRequest::IsEnoughDiskSpaceAvailable(std::int64_t sizeInKB) {
  Engine::Require(Engine::BundleCache::Ready(), "The caching engine is not ready yet!");
  // Rounds down to whole KB: 2047 free bytes count as 1, too little for a bundle of 2 KB.
  return static_cast<std::int64_t>(Engine::BundleCache::FreeSpace() / 1024) >= sizeInKB;
}

namespace {
constexpr int initialPoolSize = 5;
struct Pools {
  Pools() {
    webRequests.Initialize([] { return std::make_unique<WebRequest>(); }, initialPoolSize);
    bundleRequests.Initialize([] { return std::make_unique<AssetBundleWebRequest>(); }, initialPoolSize);
  }
  Vexo::PoolSystem::Pool<WebRequest> webRequests;
  Vexo::PoolSystem::Pool<AssetBundleWebRequest> bundleRequests;
};
}  // namespace

WebRequest& WebRequestFactory::GetWebRequest() { return Engine::State::Get<Pools>().webRequests.Spawn(); }
AssetBundleWebRequest& WebRequestFactory::GetAssetBundleWebRequest() {
  return Engine::State::Get<Pools>().bundleRequests.Spawn();
}

}  // namespace com::kvib::lib::webrequest
