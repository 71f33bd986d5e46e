/*
 * Loads the version list from the game's package, then the listed bundles that need it, one by
 * one, and serves single bundles on request. Update starts the first load; from there each
 * callback starts the next step, until FinishLoading or ShowError sets the state. assetBundleList
 * and assetBundleIndex record how far this chain has come, so a restart resumes there. Bundles
 * that stay open are shared through openBundles, while requested loads are tracked by id in
 * requests, since several can run at once.
 */
#include "game/core/loading/asset_bundle_service.h"

#include "engine/assets/bundle.h"
#include "engine/system/files.h"
#include "game/core/build_info.h"
#include "game/util/file_helper.h"
#include "game/util/script_localization.h"
#include "game/util/string_helper.h"
#include "platform/crash_reports.h"

namespace com::kvib::lib::assetbundle {

using webrequest::WebRequestErrorEnum;

ENGINE_REGISTER(AssetBundleService);

namespace {
constexpr std::string_view commonsAssetBundlePrefix = "commons_";
constexpr const char* versionJsonFile = "assetbundleversions.json";
constexpr float almostDone = 0.99f;  // the bar is full only when everything is loaded

/// Where the packer puts bundles for this platform.
std::string BundleAddress(std::string_view file) {
  // The cache is asked with the same address that Download gets, so both must be built here.
  const bool ios = gen::buildsystem::BuildInfo::Platform() == enums::Platform::iOS;
  return util::StringHelper::MultiUrlCombine(
      {"file://" + Engine::Files::Package(), ios ? "ios" : "android", file});
}

std::string NameOf(WebRequestErrorEnum error) {
  return std::string(Engine::NamesOf<WebRequestErrorEnum>::Name(error));
}

/// Returns what the player reads about the error.
const std::string& MessageFor(WebRequestErrorEnum error) {
  namespace Error = Loc::ScriptLocalization::Error;
  switch (error) {
    case WebRequestErrorEnum::NotEnoughDiskSpace: return Error::NotEnoughFreeDiskSpace();
    case WebRequestErrorEnum::DownloadedResultIsNull: return Error::InternalServerError();
    case WebRequestErrorEnum::ConnectionTimeOut: return Error::ConnectionTimeout();
    // All addresses here are files of the package, so no network is to blame.
    case WebRequestErrorEnum::WebRequestError: return Error::GameFilesMissing();
    default: return Error::ConnectionIssues();
  }
}
}  // namespace

// Begins to load as soon as the cache for bundles is ready. Then only moves the progress bar.
void AssetBundleService::Update() {
  if (ProgressState() != ProgressStates::Progressing) return;
  auto& fakeProgress = fakeProgressDurationForStreamingAssetsLoading;
  if (cachingSystemReady) {
    SetProgress(std::min(fakeProgress.PercentagePassed(), almostDone));
  } else if (Engine::BundleCache::Ready()) {
    // Set before the list is requested, so Update requests it just once; later attempts come from
    // ProgressionRestarted.
    cachingSystemReady = true;
    fakeProgress.Start();  // the bar fills at a steady pace, whatever has been loaded
    LoadVersionList();
  }
}

// A list that was read completely is kept, and assetBundleIndex still points at the bundle that
// failed, so the ones before it aren't loaded again.
void AssetBundleService::ProgressionRestarted() {
  if (assetBundleList)
    LoadNextBundle();
  else
    LoadVersionList();
}

void AssetBundleService::LoadVersionList() {
  auto& request = webrequest::WebRequestFactory::GetWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&AssetBundleService::OnVersionListLoaded>(this));
  request.OnError.RegisterListener(Engine::Listen<&AssetBundleService::OnVersionListFailed>(this));
  request.Download(BundleAddress(versionJsonFile));
}

void AssetBundleService::OnVersionListLoaded(const std::string& text) {
  // This copy is only for people who examine a device: it tells them which bundles the game has.
  util::FileHelper::WriteToFile(Engine::Files::DataFolder() + '/' + versionJsonFile, text);
  try {
    // The list is filled in place, so the catch block must reset it: ProgressionRestarted takes a
    // list that is set for a complete one.
    Engine::FromJsonText(assetBundleList.emplace(), text);
    // Without this, LoadNextBundle would find index 0 equal to size 0 and report success with no
    // bundles.
    if (assetBundleList->AssetBundlesList.empty()) throw std::runtime_error("the list of bundles is empty");
  } catch (const std::exception& fault) {
    assetBundleList.reset();
    Platform::ReportCrash("StreamingAassets Asset Bundle Version JSON file is broken", text);
    return ShowError(WebRequestErrorEnum::DownloadedResultIsNull, versionJsonFile, fault.what());
  }
  LoadNextBundle();
}

void AssetBundleService::OnVersionListFailed(WebRequestErrorEnum error, const std::string& text) {
  Platform::ReportCrash("Streaming Asset Bundle Version Download error", NameOf(error) + ": " + text);
  ShowError(error, versionJsonFile, text);
}

// Requests one bundle at a time. Say only the second of three entries needs loading: the index
// goes from 0 to 1 and waits there, OnListedBundleLoaded moves it to 2, and the next call skips to
// 3, the size of the list, and finishes.
void AssetBundleService::LoadNextBundle() {
  const auto& bundles = assetBundleList->AssetBundlesList;
  while (assetBundleIndex < bundles.size() && !NeedsLoading(bundles[assetBundleIndex])) ++assetBundleIndex;
  if (assetBundleIndex == bundles.size()) return FinishLoading();
  const vo::AssetBundleVersionVO& entry = bundles[assetBundleIndex];
  auto& request = webrequest::WebRequestFactory::GetAssetBundleWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&AssetBundleService::OnListedBundleLoaded>(this));
  request.OnError.RegisterListener(Engine::Listen<&AssetBundleService::OnListedBundleFailed>(this));
  // Loads the bundle from the game's package. OnListedBundleLoaded then goes on with the next one.
  request.Download(entry, BundleAddress(entry.BundleName));
}

bool AssetBundleService::NeedsLoading(const vo::AssetBundleVersionVO& entry) const {
  using gen::buildsystem::BuildInfo;
  return BuildInfo::VersionChange() != gen::buildsystem::BuildVersionChange::NotChanged ||
         entry.BundleName.starts_with(commonsAssetBundlePrefix) ||
         !Engine::BundleCache::Holds(BundleAddress(entry.BundleName), entry.BundleHash);
}

void AssetBundleService::OnListedBundleLoaded(Engine::Bundle* bundle) {
  // LoadAssetBundle searches openBundles by the listed name, so the bundle's own name, the key
  // here, must match it.
  if (bundle->Name().starts_with(commonsAssetBundlePrefix))
    openBundles[bundle->Name()] = bundle->shared_from_this();
  else
    bundle->Close();  // it was opened only to have its hash checked
  ++assetBundleIndex;
  LoadNextBundle();
}

void AssetBundleService::OnListedBundleFailed(WebRequestErrorEnum error, const std::string& text) {
  Platform::ReportCrash(NameOf(error), text);
  ShowError(error, assetBundleList->AssetBundlesList[assetBundleIndex].BundleName, text);
}

void AssetBundleService::ShowError(WebRequestErrorEnum error, const std::string& file,
                                   const std::string& reason) {
  Engine::Log::Error(file + ": " + NameOf(error) + ' ' + reason);
  // The text is set before the state, so whoever sees Error also finds its message. The file and
  // reason go only to the log.
  SetProgressErrorText(MessageFor(error));
  SetProgressState(ProgressStates::Error);
}

void AssetBundleService::FinishLoading() {
  Engine::Assets::FreeUnused();
  // Once the state is Done, Update returns early and can't lower the full bar to 0.99 again.
  SetProgressState(ProgressStates::Done);
  SetProgress(1);
}

void AssetBundleService::LoadAssetBundle(const std::string& assetBundleName, const Completion& completion,
                                         const Failure& error) {
  Engine::Require(completion != Completion(), "OnLoadCompletedCallback can't be null!");
  const vo::AssetBundleVersionVO* entry = GetAssetBundleVersionVoForBundleName(assetBundleName);
  if (!entry) return completion(nullptr);
  if (const auto openBundle = openBundles.find(assetBundleName); openBundle != openBundles.end())
    return completion(openBundle->second.get());
  // The id tells apart calls for the same bundle: two made while it is loading get, say, 1 and 2,
  // and each has its own completion.
  const int id = ++lastRequestId;
  // Must come before Download, which may call a listener before it returns; RemoveRequest would
  // then not find the entry.
  requests.push_back({id, assetBundleName, completion, error});
  auto& request = webrequest::WebRequestFactory::GetAssetBundleWebRequest();
  request.OnDone.RegisterListener(Engine::Listen<&AssetBundleService::OnRequestedBundleLoaded>(this, id));
  request.OnError.RegisterListener(Engine::Listen<&AssetBundleService::OnRequestedBundleFailed>(this, id));
  request.Download(*entry, BundleAddress(assetBundleName));
}

// Takes the entry out before its callback runs, because the callback may call LoadAssetBundle,
// which can reallocate the vector. The id must still be in requests.
AssetBundleService::BundleRequest AssetBundleService::RemoveRequest(int id) {
  const auto found =
      std::find_if(requests.begin(), requests.end(), [id](auto& request) { return request.id == id; });
  BundleRequest removed = std::move(*found);
  requests.erase(found);
  return removed;
}

void AssetBundleService::OnRequestedBundleLoaded(int requestId, Engine::Bundle* bundle) {
  const BundleRequest bundleRequest = RemoveRequest(requestId);
  // Stored before the completion runs, so the completion can already find the bundle open, or
  // unload it.
  openBundles[bundleRequest.assetBundleName] = bundle->shared_from_this();
  bundleRequest.completion(bundle);
}

void AssetBundleService::OnRequestedBundleFailed(int requestId, WebRequestErrorEnum error,
                                                 const std::string& text) {
  const BundleRequest bundleRequest = RemoveRequest(requestId);
  Engine::Log::Error(NameOf(error) + ": " + bundleRequest.assetBundleName + ' ' + text);
  // Just one of the two is called, so a caller without an error listener still learns that loading
  // has ended.
  const bool hasErrorListener = bundleRequest.error != Failure();
  if (hasErrorListener)
    bundleRequest.error(error, text);
  else
    bundleRequest.completion(nullptr);
}

void AssetBundleService::UnloadAssetBundleAssets(const std::string& assetBundleName) {
  // For a bundle that isn't open the handle is empty, and nothing happens. Otherwise the entry has
  // left the map before Close runs.
  const auto removedBundle = openBundles.extract(assetBundleName);
  if (removedBundle) removedBundle.mapped()->Close();
}

int AssetBundleService::GetAssetBundleVersion(std::string_view assetBundleName) const {
  const vo::AssetBundleVersionVO* entry = GetAssetBundleVersionVoForBundleName(assetBundleName);
  return entry ? entry->BundleVersion : 0;
}
const vo::AssetBundleVersionVO* AssetBundleService::GetAssetBundleVersionVoForBundleName(
    std::string_view assetBundleName) const {
  // Also null before the version list is loaded. The pointer leads into assetBundleList and is
  // valid only as long as that list is kept.
  return assetBundleList && !assetBundleName.empty() ? assetBundleList->Find(assetBundleName) : nullptr;
}
bool AssetBundleService::IsAssetBundleLoaded(const vo::AssetBundleVersionVO* assetBundle) const {
  return assetBundle && openBundles.contains(assetBundle->BundleName);
}

}  // namespace com::kvib::lib::assetbundle
