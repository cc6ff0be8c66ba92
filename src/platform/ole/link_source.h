// Where a linked object comes from, as the object's storage tells it.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/basics.h"
#include "platform/system/time.h"

namespace vr {

enum : uint32_t { OLEUPDATE_ALWAYS = 1, OLEUPDATE_ONCALL = 3 };

struct LinkSource {
  std::string path;      // absolute; older reports name files of another system
  std::string relative;  // from the document's folder; may be empty
  std::string item;      // a part of the file; empty: all of it
  GUID clsid;            // The class of the file.
  uint32_t update = OLEUPDATE_ALWAYS;
  FILETIME modified = 0;  // When the file was last changed, as of the time its picture was taken.

  std::string displayName() const { return item.empty() ? path : path + "!" + item; }
  // The file that is there now: at its path, or as near to the document as it was. Empty: none.
  std::string find(const std::string& documentFolder) const;
};

// The stream "\1Ole". A stream without a source belongs to an embedded object.
std::optional<LinkSource> readOleStream(std::string_view);
std::string writeOleStream(const LinkSource* = nullptr);

// The way from one folder to a file, both absolute; empty when there is none.
std::string relativePath(const std::string& folder, const std::string& file);

}  // namespace vr
