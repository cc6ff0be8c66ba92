// Word processors open rich text under this extension too. Its format is k7mrtf's, which has the display
// name.
#include "plugins/export/common/entries.h"
#include "plugins/export/common/rtf/rtf_job.h"

namespace vr {

const FormatLibrary& formatLibrary() {
  static const FormatLibrary library({
      {0, 0, "doc", "application/msword", ExportFeed::Pages, makeFormatJob<RtfJob>, nullptr, nullptr,
       kPagePictures},
  });
  return library;
}

}  // namespace vr
