/*
 * Checks catalog fields of a request against the title, and looks handlers up by kind and name in
 * one list, which is put together on first use. A failed check or lookup throws a Refusal.
 */
#include "platform/backend/call.h"

namespace Platform::Backend {

void Call::CheckCatalogName(const char* key) const {
  const std::string name = arguments.OptionalText(key);
  if (!name.empty() && name != title.catalogName)
    throw Refusal(ErrorCode::CatalogNotFound, "There is no such catalog");
}

const CatalogItem& Call::RequireItem(const char* key) const {
  const CatalogItem* item = title.FindItem(arguments.Text(key));
  // A Marker is in the catalog, but is answered as if it didn't exist.
  if (!item || item->kind == CatalogItem::Kind::Marker)
    throw Refusal(ErrorCode::ItemNotFound, "The catalog has no such item");
  return *item;
}

const std::vector<Handler>& AllHandlers() {
  static const std::vector<Handler> all = [] {
    std::vector<Handler> list;
    for (const auto handlersOfFile : {AccountHandlers(), PlayerDataHandlers(), CurrencyHandlers(),
                                      ItemHandlers(), RewardHandlers(), MessageHandlers(), GroupHandlers()})
      list.insert(list.end(), handlersOfFile.begin(), handlersOfFile.end());
    return list;
  }();
  return all;
}

const Handler& FindHandler(Handler::Kind kind, std::string_view name) {
  // The kind must match too, so an operation and a function may share a name. The reference stays
  // valid, as the list is static and never changes.
  for (const Handler& handler : AllHandlers())
    if (handler.kind == kind && handler.name == name) return handler;
  if (kind == Handler::Function) throw Refusal(ErrorCode::CloudScriptNotFound, "There is no such function");
  throw Refusal(ErrorCode::OperationNotFound, "There is no such operation");
}

}  // namespace Platform::Backend
