/*
 * Requests shared game data and converts the JSON answers into typed results for the listeners.
 * The catalog comes from a direct API call, the drop tables and currency details from scripts that
 * run on the backend. Each action ends in its callback, which captures `this`, so the action must
 * stay alive until the answer arrives.
 */
#include "game/backend/actions/catalog_actions.h"

#include <nlohmann/json.hpp>

#include "game/backend/queue/action_helper.h"
#include "game/core/build_info.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Backend {

void PlayFabGetCatalogItemsAction::Send() {
  Call("GetCatalogItems", {{"CatalogVersion", BackendSettings::Instance().catalogName}},
       [this](const Engine::Json& data) {
         // at() throws if "Catalog" is missing, so a malformed answer can't pass for an empty
         // catalog.
         Succeed(ActionHelper::Read<std::vector<PlayFab::CatalogItem>>(data.at("Catalog")));
       });
}

/// Requests the pets' drop tables. Each of them lists the pets that one level unlocks.
void PlayFabGetDropTableContentAction::Send() {
  const BackendSettings& settings = BackendSettings::Instance();
  CallScript("getDropTables",
             {{"TitleId", settings.PlayFabTitleId()},
              {"Version", BuildInfo::VersionRawNumber},
              {"Catalog", settings.catalogName}},
             [this](const ExecuteCloudScriptResult& result) {
               Engine::Json tables = Engine::Json::parse(result.Text());
               // The loops go by reference so that replacements change `tables` itself. The result
               // type holds only strings, so ["Cat", null] has to become ["Cat", ""] before it is
               // read.
               for (Engine::Json& names : tables)
                 for (Engine::Json& name : names)
                   if (!name.is_string()) name = "";  // no pet has this name, so it is left out later
               Succeed(ActionHelper::Read<PetNamesByLevel>(tables));
             });
}

}  // namespace QIV::Backend

namespace com::kvib::qiv::action {

void PlayFabGetVirtualCurrencyDetailsAction::Send() {
  CallScript("getVirtualCurrencyDetails",
             {{"TitleId", QIV::Backend::BackendSettings::Instance().PlayFabTitleId()}},
             [this](const QIV::Backend::ExecuteCloudScriptResult& result) {
               Succeed(util::ActionHelper::Read<QIV::Backend::VirtualCurrencyDetails>(result));
             });
}

}  // namespace com::kvib::qiv::action
