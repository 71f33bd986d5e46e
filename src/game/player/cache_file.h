// Keeps a record in the data folder, as salted Base64 JSON. Anyone can decode that, so store no secrets.
#pragma once
#include <functional>
#include <string>

namespace QIV::Backend {

/// The JSON contains its own digest. If the digest is wrong, the file counts as damaged, even if it can be
/// parsed.
class CacheFile {
 public:
  struct Salt {
    const char* setting;   // key in ServiceSettings
    const char* fallback;  // the salt if that setting is missing
  };
  enum class ReadResult { Nothing, Loaded, Damaged };

  /// `crashReportTitle` is used if the file is damaged.
  CacheFile(const char* fileName, Salt salt, const char* crashReportTitle)
      : fileName(fileName), salt(salt), crashReportTitle(crashReportTitle) {}

  std::string Path() const;
  /// Passes the file's JSON to `parse`. If the file is damaged or `parse` throws, tries the file's older
  /// copy. Returns Nothing if the file is missing or was written with another salt, and Damaged if neither
  /// copy can be read.
  ReadResult Read(const std::function<void(std::string_view json)>& parse);
  /// `json` is an object with at least one key. Writes nothing if the last Write had the same content.
  bool Write(std::string json);
  /// Deletes the file and its older copy.
  void Delete();

 private:
  ReadResult ReadCurrentFile(const std::function<void(std::string_view json)>& parse);

  const char* fileName;
  Salt salt;
  const char* crashReportTitle;
  std::string digestOnDisk;
};

}  // namespace QIV::Backend
