// A user of another region, with its default formats, for as long as a test wants one.
#pragma once
#include "report/formats/default_formats.h"
#include "support/region.h"

namespace vr {

struct UserIn {
  const UserRegion region;
  explicit UserIn(const char* name) : region(name) { RDDefaultFieldFormats::ReleaseInstance(); }
  ~UserIn() { RDDefaultFieldFormats::ReleaseInstance(); }
};

}  // namespace vr
