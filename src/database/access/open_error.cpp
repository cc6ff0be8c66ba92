/*
 * Makes the errors of failed openings and tells the user about them. The failing functions nest a
 * readable cause inside a general code, and describedMessage later reads the text from the current
 * error. Since that error is shared state, showing a message must not leave another in its place.
 */
#include "database/access/open_error.h"

#include "database/drivers/driver_dll.h"
#include "framework/app/message.h"
#include "platform/system/file.h"
#include "platform/window/message_box.h"
#include "platform/window/message_watch.h"
#include "text_ids.h"

namespace vr {

// What clients are told of the current error.
static std::string describedMessage() {
  std::string message;
  if (const QMErrorInfoPtr current = QMGetCurrentError())
    static_cast<void>(current->GetDescribedMessage(message));
  return message;
}

void DBNoteErrorAsTold() {
  if (const std::string message = describedMessage(); !message.empty()) MessageWatch::Note(message);
}

void DBShowOpenError(ErrorCode code, std::string_view location, std::string_view name) {
  // For these codes no box appears, and the error is not noted as told either.
  const bool isShownByDriver =
      code == error::databaseDllError || code == error::sqlServerError || code == error::memoryFull;
  if (!DBShowsErrors() || isShownByDriver) return;
  const QMErrorInfoPtr current = QMGetCurrentError();
  ErrorCode message = error::fileNotOpenedAt;
  if (code == error::databaseFileNotFound) message = error::fileNotFoundAt;
  if (code == error::filePermissionError) message = error::filePermissionErrorAt;
  if (code == error::fileIntegrityError) message = error::fileIntegrityErrorAt;
  std::string text = QMFormatMessage(message.value, name, location).value_or("");
  const std::string reason = describedMessage();
  // Only the general message gets the reason added. The three specific ones already name the kind
  // of failure.
  if (message == error::fileNotOpenedAt && !reason.empty()) text += "\r\r" + reason;
  QMMessageBox(nullptr, text, resourceText(error::databaseErrorCaption.value), MB_ICONEXCLAMATION);
  // Must come before the note, which reads the current error and would otherwise take whatever the
  // box left behind.
  static_cast<void>(QMSetCurrentError(current));
  DBNoteErrorAsTold();
}

// The error is set after the message, and also when messages are off.
ErrorCode DBFailAndShow(ErrorCode code, std::string_view text, ErrorCode cause) {
  if (DBShowsErrors()) QMShowErrorCode(code, text);
  return QMSetError(code, cause, std::string(text));
}

ErrorCode DBFailTableNotFound(const std::string& location) {
  return QMSetError(error::databaseFileNotFound,
                    QMSetError(error::driverMessage, 0,
                               QMFormatMessage(textId::sqlNoSuchTable, location).value_or(location)));
}

ErrorCode DBFailFileNotRecognized(const std::string& path) {
  // Both cases answer the same code, so only the text of the cause tells them apart.
  if (!fileExists(path)) return DBFailTableNotFound(path);
  const std::string reason = resourceText(error::fileIntegrityError.value);
  return QMSetError(error::databaseFileNotFound,
                    QMSetError(error::driverMessage, 0,
                               QMFormatMessage(textId::sqlCannotOpenFile, path, reason).value_or(path)));
}

}  // namespace vr
