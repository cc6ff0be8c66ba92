// The file that a subreport was imported from.
//
//   322 { path, date and time of the import, only on request, date and time of the file then }
#pragma once
#include <string>

#include "framework/base/date.h"
#include "framework/base/error.h"
#include "platform/system/time.h"

namespace vr {

class QMTSLVStream;

struct SubreportImportInfo {
  // Where nobody says `onlyOnRequest`, the user's option decides: ReimportSubrptsOnFileOpen.
  SubreportImportInfo();  // Describes a subreport that was not imported: without a path, as of now.
  SubreportImportInfo(std::string_view path, DateTime imported, FILETIME stamp);
  SubreportImportInfo(std::string_view path, DateTime imported, bool onlyOnRequest, FILETIME stamp);
  bool operator==(const SubreportImportInfo&) const = default;

  void SetFileTime(FILETIME);
  bool IsFileTimeDifferent(FILETIME) const;
  ErrorCode SaveToStream(QMTSLVStream&);
  ErrorCode LoadFromStream(QMTSLVStream&);

  std::string path;
  int32_t importDate, importTime;
  // If false, it is also imported again when the main report is opened and the file has changed.
  bool onlyOnRequest;
  int32_t fileDate = 0, fileTime = 0;  // by the local clock
};

}  // namespace vr
