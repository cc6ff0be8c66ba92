// Messages with the exported files, for the destinations that mail or post them.
#pragma once
#include <gmime/gmime.h>

#include <memory>
#include <span>
#include <string>

namespace vr {

struct ExportedFile;

struct ReleaseGObject {
  void operator()(gpointer object) const { g_object_unref(object); }
};
template <class T>
using Owned = std::unique_ptr<T, ReleaseGObject>;

void startGMime();  // before any other call of that library

inline bool isControl(char c) {
  return uint8_t(c) < ' ' || c == 0x7F;
}

// Has the files attached. Its header says no more than the subject. Without a text there is no part for it.
Owned<GMimeMessage> makeMessage(std::string subject, const char* text, std::span<const ExportedFile>);

// Writes the message as MIME. Throws ExportFailure.
void writeMessage(GMimeMessage*, const std::string& path, GMimeNewLineFormat);

}  // namespace vr
