#include "database/dictionary/files/table_libraries.h"

#include "database/access/stored_text.h"
#include "framework/app/lock.h"
#include "framework/app/message.h"
#include "framework/app/system.h"
#include "framework/base/error.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

namespace {

constexpr size_t kXbaseMessageSize = 512;
constexpr uint32_t kBtrieveStatusTexts = 40960;  // Status s has the text with this id + s.
constexpr int16_t kUnknownBtrieveStatus = 33;    // Its text serves for each status that has none.

// A library that is not there, or lacks the function, has no message of its own.
std::string notLoadedText(const QMLibrary& library) {
  return QMFormatMessage(error::libraryLoadFailed.value, library.GetFileName()).value_or("");
}

std::string btrieveText(const QMLibrary& library, int16_t status) {
  if (status == BtrieveLibrary::kNotLoaded || status == BtrieveLibrary::kNoEntry)
    return notLoadedText(library);
  const std::string text = resourceText(kBtrieveStatusTexts + uint16_t(status));
  return text.empty() ? resourceText(kBtrieveStatusTexts + kUnknownBtrieveStatus) : text;
}

// A library that could not be loaded may be there now, as when the process could open no more files.
template <class TableLibrary>
std::shared_ptr<TableLibrary> libraryOfProcess() {
  static QMCriticalSection section;
  static std::shared_ptr<TableLibrary> library;
  const std::lock_guard lock(section);
  if (!library || library->IsUnusable()) library = std::make_shared<TableLibrary>();
  return library;
}

}  // namespace

// ---- current dictionaries

std::shared_ptr<XbaseAccessLibrary> XbaseAccessLibrary::Get() {
  return libraryOfProcess<XbaseAccessLibrary>();
}

XbaseAccessLibrary::XbaseAccessLibrary(std::string fileName) : QMDLLModule(std::move(fileName)) {}

XbaseAccessLibrary::~XbaseAccessLibrary() {
  if (IsLoaded()) static_cast<void>(Unload());
}

std::string XbaseAccessLibrary::messageOf(int32_t result) {
  if (result == kNotLoaded || result == kNoEntry) return notLoadedText(*this);
  char message[kXbaseMessageSize] = {};
  if (getMessage(result, message)) return "Couldn't get Error messages";
  return fromStoredText({message, strnlen(message, sizeof message)});
}

bool XbaseAccessLibrary::ReportResult(int32_t result) {
  if (result == 0) return true;
  const bool isWarning = result > 0 && result != kNotLoaded && result != kNoEntry;
  const std::string text = messageOf(result);
  if (isWarning)
    QMMessageBoxIds(textId::fileWarning, textId::xbaseWarning, MB_OK, text);
  else
    QMMessageBoxIds(textId::databaseFileErrorCaption, textId::xbaseError, MB_ICONEXCLAMATION, text);
  return isWarning;
}

ErrorCode XbaseAccessLibrary::BindEntries() {
  const int32_t result = init(0);
  if (result == kNoEntry) {
    // An error has room for one argument only, and this message has two. So the whole text becomes its cause.
    const auto text = QMFormatMessage(error::missingDriverFunction.value, GetFileName(), "XDBInitXbase");
    return QMSetError(error::missingDriverFunction, QMSetError(error::driverMessage, 0, text.value_or("")));
  }
  return ReportResult(result) ? 0 : QMSetError(error::driverMessage, 0, messageOf(result));
}

ErrorCode XbaseAccessLibrary::UnbindEntries() {
  static_cast<void>(terminate(0));
  return 0;
}

// ---- older dictionaries

std::shared_ptr<BtrieveLibrary> BtrieveLibrary::Get() {
  return libraryOfProcess<BtrieveLibrary>();
}

BtrieveLibrary::BtrieveLibrary() : QMDLLModule("WBTRV32.DLL") {}

BtrieveLibrary::~BtrieveLibrary() {
  if (IsLoaded()) static_cast<void>(Unload());
}

void BtrieveLibrary::ReportStatus(int16_t status) {
  if (status == 0) return;
  QMMessageBox(nullptr, btrieveText(*this, status), resourceText(textId::databaseFileErrorCaption), MB_OK);
}

ErrorCode BtrieveLibrary::BindEntries() {
  // Where the user has set options, the library reads these by itself, and ours are not passed.
  if (!QMGetProfileString("btrieve", "options").empty()) return 0;
  const std::string options = resourceText(textId::btrieveOptions);
  const int16_t status = init(options.c_str());
  return status ? QMSetError(error::driverMessage, 0, btrieveText(*this, status)) : 0;
}

ErrorCode BtrieveLibrary::UnbindEntries() {
  static_cast<void>(stop());
  return 0;
}

void UnloadLibraries() {
  static_cast<void>(XbaseAccessLibrary::Get()->Unload());
  static_cast<void>(BtrieveLibrary::Get()->Unload());
}

}  // namespace vr
