// A mail with files, and its way to the system's mail program.
#pragma once
#include <span>
#include <string>

#include "output/export/options_api.h"

namespace vr {

struct ExportedFile;

// Whether there is an address. Throws ExportFailure for a text that is no list of addresses; they are
// separated by commas or semicolons.
bool hasMailAddress(const char* list);

// Writes the message as MIME, with all recipients in its header.
void writeMail(const ExportMailOptions&, std::span<const ExportedFile>, const std::string& path);

// Gives a written message to `sendmail`, and throws ExportFailure when it refuses.
void sendMail(const std::string& path);

}  // namespace vr
