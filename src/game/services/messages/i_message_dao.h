// Where the messages to the player are stored.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace com::kvib::lib::message {

class IMessageDAO {
 public:
  virtual ~IMessageDAO() = default;
  /// Returns the messages as JSON. Empty if nothing is stored.
  virtual std::string Load() = 0;
  virtual void Remove(std::vector<std::string> messageIds, std::function<void()> onDoneCallback) = 0;
};

}  // namespace com::kvib::lib::message

namespace QIV {
using com::kvib::lib::message::IMessageDAO;
}
