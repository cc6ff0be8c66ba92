// What an import could not convert. It lies beside the imported file, as "sales.log" beside "sales.dsr".
#pragma once
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "platform/system/file.h"

namespace vr {

class DsrImportLog {
 public:
  // Empties the file. Where it cannot be written, the entries are only counted.
  explicit DsrImportLog(const std::string& importedPath);
  ~DsrImportLog() { Close(); }
  DsrImportLog(const DsrImportLog&) = delete;

  // The text is one of the resources. Each "%s" in it becomes the next argument.
  void Log(uint32_t textId, std::initializer_list<std::string_view> arguments);
  void Close();  // Tells the user where to look, if there are entries.

 private:
  const std::string path_;
  std::unique_ptr<CFile> file_;
  uint32_t entries_ = 0;
};

}  // namespace vr
