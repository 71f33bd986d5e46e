// A player who talks to the backend in its wire form.
#pragma once
#include <functional>
#include <nlohmann/json.hpp>

#include "engine/describe/value_type.h"
#include "engine/system/http.h"

class BackendClientForTests {
 public:
  using Json = Engine::Json;
  /// Sends a call whose address is only a path, and returns the reply.
  using Transport = std::function<Engine::HttpReply(const Engine::HttpCall&)>;

  /// Logs in.
  BackendClientForTests(Transport transport, const std::string& device) : transport(std::move(transport)) {
    login = Send("LoginWithAndroidDeviceID", {{"AndroidDeviceId", device},
                                              {"CreateAccount", true},
                                              {"InfoRequestParameters", Json::object()}})
                .at("data");
    ticket = login.at("SessionTicket");
    id = login.at("PlayFabId");
  }

  Engine::HttpReply SendText(const std::string& operation, std::string body) const {
    return transport({.address = "/Client/" + operation,
                      .headers = {{"Content-Type", "application/json"}, {"X-Authorization", ticket}},
                      .body = std::move(body)});
  }
  /// Sends a call, and returns the whole answer.
  Json Send(const std::string& operation, const Json& request) const {
    return Json::parse(SendText(operation, request.dump()).body);
  }
  static Json Script(const std::string& function, const Json& parameter = Json::object(),
                     const std::string& actionId = "") {
    return {{"FunctionName", function},
            {"FunctionParameter", parameter},
            {"CustomTags", {{"actionId", actionId}}}};
  }
  /// Runs a cloud-script function, and returns its result.
  Json Run(const std::string& function, const Json& parameter = Json::object(),
           const std::string& actionId = "") const {
    return Send("ExecuteCloudScript", Script(function, parameter, actionId))
        .at("data")
        .value("FunctionResult", Json());
  }

  Json Info() const {
    return Send("GetPlayerCombinedInfo", Json::object()).at("data").at("InfoResultPayload");
  }
  int Balance(std::string_view currency) const {
    return Info().at("UserVirtualCurrency").at(std::string(currency));
  }
  /// Null when the player has none.
  Json Instance(const std::string& itemId) const {
    const Json info = Info();
    for (const Json& instance : info.at("UserInventory"))
      if (instance.at("ItemId") == itemId) return instance;
    return {};
  }
  /// The messages from other players, such as gifts.
  Json Messages() const {
    const Json data = Info().at("UserData");
    if (!data.contains("Messages")) return Json::array();
    return Json::parse(data.at("Messages").at("Value").get<std::string>()).at("messages");
  }
  /// Buys an item for gems (GE), or for another currency.
  Json Buy(const std::string& itemId, int price, std::string_view currency = "GE") const {
    return Send("PurchaseItem", {{"ItemId", itemId}, {"VirtualCurrency", currency}, {"Price", price}});
  }

  Transport transport;
  Json login;
  std::string ticket, id;
};
