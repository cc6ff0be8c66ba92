// What a data source keeps in streams beside the directory of saved data: the record of what was known before
// reading, and the totals.
//
//   43 { base part, layout numbers, counts, flags, places in streams }   parameters   saved records or
//   the parameters of the source whose records it shares   variables   view   47
#pragma once
#include <cstdint>

namespace vr {

struct SourceStream {
  uint32_t id = 0, start = 0, end = 0;
  bool olderForm = false;  // Its place was not stored: it fills the stream.
};

struct SourceFile {
  SourceStream constants, totals;
  bool totalsLoaded = true;  // False while they wait in their stream.
};

}  // namespace vr
