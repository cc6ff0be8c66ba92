#include "database/dictionary/files/table_libraries.h"

#include "database/access/stored_text.h"
#include "framework/app/message.h"
#include "framework/app/system.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

namespace {

constexpr size_t kXbaseMessageSize = 512;
constexpr uint32_t kBtrieveStatusTexts = 40960;
constexpr int16_t kUnknownBtrieveStatus = 33;

// A library that is not there, or lacks the function, has no message of its own.
std::string notLoadedText(const QMLibrary& library) {
  return QMFormatMessage(error::libraryLoadFailed.value, library.GetFileName()).value_or("");
}

}  // namespace

// ---- current dictionaries

XbaseAccessLibrary& XbaseAccessLibrary::Get() {
  static XbaseAccessLibrary library;
  return library;
}

XbaseAccessLibrary::XbaseAccessLibrary() : QMDLLModule("X2IXBSE.DLL") {}

XbaseAccessLibrary::~XbaseAccessLibrary() {
  if (IsLoaded()) static_cast<void>(Unload());
}

bool XbaseAccessLibrary::ReportResult(int32_t result) {
  if (result == 0) return true;
  const bool isMissing = result == kNotLoaded || result == kNoEntry;
  const bool isWarning = result > 0 && !isMissing;

  char message[kXbaseMessageSize] = {};
  std::string text = "Couldn't get Error messages";
  if (isMissing)
    text = notLoadedText(*this);
  else if (getMessage(result, message) == 0)
    text = fromStoredText({message, strnlen(message, sizeof message)});

  if (isWarning)
    QMMessageBoxIds(textId::fileWarning, textId::xbaseWarning, MB_OK, text);
  else
    QMMessageBoxIds(textId::databaseFileErrorCaption, textId::xbaseError, MB_ICONEXCLAMATION, text);
  return isWarning;
}

ErrorCode XbaseAccessLibrary::BindEntries() {
  const int32_t result = init(0);
  if (result == kNotLoaded || result == kNoEntry)
    return QMSetError(error::missingDriverFunction, 0,
                      QMFormatMessage(error::missingDriverFunction.value, GetFileName(), "XDBInitXbase")
                          .value_or(GetFileName()));
  return ReportResult(result) ? 0 : QMSetError(error::driverMessage);
}

ErrorCode XbaseAccessLibrary::UnbindEntries() {
  static_cast<void>(terminate(0));
  return 0;
}

// ---- older dictionaries

BtrieveLibrary& BtrieveLibrary::Get() {
  static BtrieveLibrary library;
  return library;
}

BtrieveLibrary::BtrieveLibrary() : QMDLLModule("WBTRV32.DLL") {}

BtrieveLibrary::~BtrieveLibrary() {
  if (IsLoaded()) static_cast<void>(Unload());
}

void BtrieveLibrary::ReportStatus(int16_t status) {
  if (status == 0) return;
  std::string text = resourceText(kBtrieveStatusTexts + uint16_t(status));
  if (status == kNotLoaded || status == kNoEntry) text = notLoadedText(*this);
  if (text.empty()) text = resourceText(kBtrieveStatusTexts + kUnknownBtrieveStatus);
  QMMessageBox(nullptr, text, resourceText(textId::databaseFileErrorCaption), MB_OK);
}

ErrorCode BtrieveLibrary::BindEntries() {
  // The library reads options of the user's by itself.
  if (!QMGetProfileString("btrieve", "options").empty()) return 0;
  const std::string options = resourceText(textId::btrieveOptions);
  return options.empty() || init(options.c_str()) ? QMSetError(error::driverMessage) : 0;
}

ErrorCode BtrieveLibrary::UnbindEntries() {
  static_cast<void>(stop());
  return 0;
}

void UnloadLibraries() {
  static_cast<void>(XbaseAccessLibrary::Get().Unload());
  static_cast<void>(BtrieveLibrary::Get().Unload());
}

}  // namespace vr
