#include "database/access/open_error.h"

#include "database/drivers/driver_dll.h"
#include "framework/app/message.h"
#include "platform/system/file.h"
#include "text_ids.h"

namespace vr {

void DBShowOpenError(ErrorCode code, std::string_view location, std::string_view name) {
  if (!DBShowsErrors()) return;
  const QMErrorInfoPtr current = QMGetCurrentError();
  ErrorCode message = error::fileNotOpenedAt;
  if (code == error::databaseFileNotFound) message = error::fileNotFoundAt;
  if (code == error::filePermissionError) message = error::filePermissionErrorAt;
  if (code == error::fileIntegrityError) message = error::fileIntegrityErrorAt;
  QMShowErrorCode(message, name, location);
  static_cast<void>(QMSetCurrentError(current));
}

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
  if (!fileExists(path)) return DBFailTableNotFound(path);
  const std::string reason = resourceText(error::fileIntegrityError.value);
  return QMSetError(error::databaseFileNotFound,
                    QMSetError(error::driverMessage, 0,
                               QMFormatMessage(textId::sqlCannotOpenFile, path, reason).value_or(path)));
}

}  // namespace vr
