#pragma once
#include <string_view>

#include "framework/base/error.h"

namespace vr {

// Tells the user why a table could not be opened, when the database options allow messages. The current error
// stays as it is, and counts as told.
void DBShowOpenError(ErrorCode, std::string_view location, std::string_view name);
// The user knows of the current error: whoever watches messages need not tell it.
void DBNoteErrorAsTold();

// Makes the code the current error, with `text` in its message, and shows it when the options allow messages.
ErrorCode DBFailAndShow(ErrorCode, std::string_view text, ErrorCode cause = 0);

// error::databaseFileNotFound, for a table that the driver does not find there. Its cause names the location.
ErrorCode DBFailTableNotFound(const std::string& location);
// The same for a data file. One that is there, but is none that the driver reads, is called damaged.
ErrorCode DBFailFileNotRecognized(const std::string& path);

}  // namespace vr
