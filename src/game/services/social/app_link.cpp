#include "game/services/social/app_link.h"

#include <charconv>
#include <sstream>

namespace com::kvib::lib::facebook {

namespace {
std::string Unescaped(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    unsigned byte = 0;
    const char* digits = text.data() + i + 1;
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      plain += static_cast<char>(byte);
      i += 2;
    } else {
      plain += text[i] == '+' ? ' ' : text[i];
    }
  }
  return plain;
}

/// Empty when the parameter is missing.
std::string QueryParameter(std::string_view url, const std::string& name) {
  url = url.substr(0, url.find('#'));
  const auto start = url.find('?');
  if (start == url.npos) return {};
  std::istringstream query{std::string(url.substr(start + 1))};
  for (std::string pair; std::getline(query, pair, '&');)
    if (pair.starts_with(name + '=')) return Unescaped(std::string_view(pair).substr(name.size() + 1));
  return {};
}
}  // namespace

bool IsGraphId(std::string_view id) { return !id.empty() && id.find_first_not_of("0123456789") == id.npos; }

std::vector<std::string> RequestIdsOfAppLink(std::string url) {
  constexpr std::string_view fragment = "authorize#";
  if (const auto place = url.find(fragment); place != url.npos) url[place + fragment.size() - 1] = '?';
  const std::string target = QueryParameter(url, "target_url");
  std::istringstream list(QueryParameter(target.empty() ? url : target, "request_ids"));
  std::vector<std::string> ids;
  for (std::string id; std::getline(list, id, ',');)
    if (IsGraphId(id)) ids.push_back(id);
  return ids;
}

}  // namespace com::kvib::lib::facebook
