// Loads texts and bundles from addresses, with progress and a timeout for stalled transfers.
//
//   WebRequest& request = WebRequestFactory::GetWebRequest();
//   request.OnDone.RegisterListener(Engine::Listen<&News::Show>(this));
//   request.Download(address);
#pragma once
#include "engine/assets/bundle_cache.h"
#include "engine/system/http.h"
#include "game/core/pools/pool.h"

namespace com::kvib::lib::assetbundle::vo {
struct AssetBundleVersionVO;
}

namespace com::kvib::lib::webrequest {

enum class WebRequestErrorEnum {
  Unknown,
  NotEnoughDiskSpace,
  DownloadedResultIsNull,
  WebRequestError,
  ConnectionTimeOut
};
Engine::Enum<WebRequestErrorEnum::Unknown, WebRequestErrorEnum::ConnectionTimeOut> Names(WebRequestErrorEnum);

/// Reports either its result or one error. Then the request returns to its pool, so callers must not use it
/// any more. This may happen even before Download returns.
class AbstractWebRequest : public Vexo::PoolSystem::PoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  /// Called with the error and its description, which is empty for most errors.
  EventList<WebRequestErrorEnum, const std::string&> OnError{1};
  /// 0 to 1.
  EventList<float> OnProgressChange{1};

  /// The longest time without progress. 0 waits for ever; the default is 10.
  void SetSecondsUntilRequestTimeout(float seconds) { secondsUntilRequestTimeout = seconds; }

  void Spawned() override {}
  void Despawned() override { Clear(); }

 protected:
  virtual void Clear();
  /// Throws when the request is in use.
  void MarkAsRunning();
  /// Starts the routine that waits for the transfer and reports its result.
  void StartWaiting();
  /// Returns the request to its pool.
  void ReturnToPool() { Despawn(); }

  // Each kind of request implements these for its own transfer.
  virtual bool IsTransferDone() const = 0;
  virtual float TransferProgress() const = 0;
  virtual const std::string& TransferError() const = 0;
  virtual bool IsResultEmpty() const = 0;
  virtual void CallDoneListeners() = 0;

 private:
  Engine::Routine WaitForTransfer();
  void CheckProgress();
  bool HasError();

  float lastProgress = -1, elapsedTimeSinceLastProgressChange = 0, secondsUntilRequestTimeout = 10;
  bool isRequestTimedOut = false, isRunning = false;
};

class WebRequest : public AbstractWebRequest {
 public:
  EventList<const std::string&> OnDone{1};
  void Download(const std::string& url);

 private:
  void Clear() override;
  bool IsTransferDone() const override { return transfer.Done(); }
  float TransferProgress() const override { return transfer.Progress(); }
  const std::string& TransferError() const override { return transfer.Reply().error; }
  bool IsResultEmpty() const override { return transfer.Reply().body.empty(); }
  void CallDoneListeners() override { OnDone.CallListeners(transfer.Reply().body); }

  Engine::HttpRequest transfer;
};

class AssetBundleWebRequest : public AbstractWebRequest {
 public:
  EventList<Engine::Bundle*> OnDone{1};
  /// Fails if the disk is too full for the bundle. A bundle that is already in the BundleCache needs no more
  /// space.
  void Download(const assetbundle::vo::AssetBundleVersionVO& assetBundleVersion, const std::string& url);
  /// Throws when the BundleCache is not ready.
  static bool IsEnoughDiskSpaceAvailable(std::int64_t sizeInKB);

 private:
  void Clear() override;
  bool IsTransferDone() const override { return transfer.Done(); }
  float TransferProgress() const override { return transfer.Progress(); }
  const std::string& TransferError() const override { return transfer.Error(); }
  bool IsResultEmpty() const override { return !transfer.Get(); }
  void CallDoneListeners() override { OnDone.CallListeners(transfer.Get()); }

  Engine::BundleOpening transfer;
};

namespace WebRequestFactory {
WebRequest& GetWebRequest();
AssetBundleWebRequest& GetAssetBundleWebRequest();
}  // namespace WebRequestFactory

}  // namespace com::kvib::lib::webrequest

namespace QIV {
using com::kvib::lib::webrequest::WebRequestErrorEnum;
}
