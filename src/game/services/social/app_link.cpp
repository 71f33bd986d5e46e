#include "game/services/social/app_link.h"

#include <charconv>
#include <sstream>

namespace com::kvib::lib::facebook {

namespace {
/// Decodes the "%20" and "+" of a URL.
std::string Unescape(std::string_view text) {
  std::string decoded;
  for (std::size_t i = 0; i < text.size(); ++i) {
    unsigned byte = 0;
    const char* digits = text.data() + i + 1;
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      decoded += static_cast<char>(byte);
      i += 2;  // skip the digits
    } else {
      decoded += text[i] == '+' ? ' ' : text[i];
    }
  }
  return decoded;
}

/// Empty when the parameter is missing.
std::string QueryParameter(std::string_view url, const std::string& name) {
  url = url.substr(0, url.find('#'));
  const auto questionMark = url.find('?');
  if (questionMark == url.npos) return {};
  std::istringstream query{std::string(url.substr(questionMark + 1))};
  for (std::string parameter; std::getline(query, parameter, '&');)
    if (parameter.starts_with(name + '='))
      return Unescape(std::string_view(parameter).substr(name.size() + 1));
  return {};
}
}  // namespace

bool IsGraphId(std::string_view id) { return !id.empty() && id.find_first_not_of("0123456789") == id.npos; }

/// The ids are in the link itself, or in a second link that the first one contains.
std::vector<std::string> RequestIdsOfAppLink(std::string url) {
  // Some links have their parameters after a '#'. Replace it by '?', for QueryParameter.
  constexpr std::string_view beforeParameters = "authorize#";
  if (const auto position = url.find(beforeParameters); position != url.npos)
    url[position + beforeParameters.size() - 1] = '?';
  const std::string innerUrl = QueryParameter(url, "target_url");
  std::istringstream list(QueryParameter(innerUrl.empty() ? url : innerUrl, "request_ids"));
  std::vector<std::string> ids;
  for (std::string id; std::getline(list, id, ',');)
    if (IsGraphId(id)) ids.push_back(id);
  return ids;
}

}  // namespace com::kvib::lib::facebook
