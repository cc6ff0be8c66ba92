/*
 * Writes the problems of an import into a log beside the imported file. When the file cannot be
 * made or written, only the writing stops: Log goes on counting, so that Close can still tell the
 * user.
 */
#include "designer/database/import/import_log.h"

#include "framework/app/message.h"
#include "framework/base/path.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

std::string logPathOf(const std::string& importedPath) {
  PathParts parts = QMSplitPath(importedPath);
  parts.extension = ".log";
  return QMMakePath(parts);
}

}  // namespace

DsrImportLog::DsrImportLog(const std::string& importedPath) : path_(logPathOf(importedPath)) {
  try {
    file_ = std::make_unique<CFile>(path_, CFile::modeCreate | CFile::modeWrite | CFile::shareDenyWrite);
  } catch (const CFileException&) {
    // The user still hears that there were problems.
  }
}

void DsrImportLog::Log(uint32_t textId, std::initializer_list<std::string_view> arguments) {
  ++entries_;
  if (!file_) return;
  std::string line = resourceText(textId);
  size_t at = 0;
  for (const std::string_view argument : arguments) {
    at = line.find("%s", at);
    if (at == line.npos) break;
    line.replace(at, 2, argument);
    // Goes on behind the inserted text, so that a "%s" within an argument is not filled by the
    // next one.
    at += argument.size();
  }
  try {
    file_->Write(line.data(), line.size());
  } catch (const CFileException&) {
    file_.reset();
  }
}

void DsrImportLog::Close() {
  if (file_) file_->Abort();  // closes it, and throws nothing
  file_.reset();
  // The count is cleared with the question, so the destructor shows no second message after an
  // explicit Close.
  if (std::exchange(entries_, 0))
    QMMessageBox(nullptr, resourceText(textId::importProblems) + '(' + path_ + ')', "", MB_OK);
}

}  // namespace vr
