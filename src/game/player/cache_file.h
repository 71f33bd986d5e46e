// A record in a file of the data folder, as salted Base64 JSON. The salt hides nothing: no secret goes here.
#pragma once
#include <functional>
#include <string>

namespace QIV::Backend {

/// The JSON ends in a key "digest", by which damage is noticed that still reads as JSON.
class CacheFile {
 public:
  struct Salt {
    const char* setting;  // of ServiceSettings
    const char* otherwise;
  };
  enum class ReadResult { Nothing, Taken, Damaged };

  /// `title` is the name of the report when the file is damaged.
  CacheFile(const char* fileName, Salt salt, const char* title)
      : fileName(fileName), salt(salt), title(title) {}

  std::string Path() const;
  /// Hands the JSON to `take`. When that throws, or the digest is wrong, the file is reported and deleted,
  /// and its older copy gets a try. A file that is missing, or has another salt, gives Nothing.
  ReadResult Read(const std::function<void(std::string_view json)>& take);
  /// A JSON object with at least one key. A file that holds it already is not written again.
  bool Write(std::string json);
  /// With its older copy.
  void Delete();

 private:
  const char* fileName;
  Salt salt;
  const char* title;
  std::string digestOnDisk;
};

}  // namespace QIV::Backend
