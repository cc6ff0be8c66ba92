// Word processors open rich text under the extension "doc" too. The engine shows only k7mrtf's name for this
// format, so the one here has none.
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
