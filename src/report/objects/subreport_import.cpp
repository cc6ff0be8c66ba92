/*
 * Describes the file from which a subreport came and moves that description to and from a report's
 * stream. File stamps become a local day and seconds before they are kept or compared, and saving
 * and loading run through the same table of steps.
 */
#include "report/objects/subreport_import.h"

#include "framework/base/path.h"
#include "framework/objects/record_form.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

using Info = SubreportImportInfo;
// The order here is the order in the record, for saving and loading alike, so moving a step would
// misread stored records.
constexpr Step<Info> kSteps[] = {
    field<&Info::path>(As::Text),       field<&Info::importDate>(As::Long),
    field<&Info::importTime>(As::Long), field<&Info::onlyOnRequest>(As::Compact),
    field<&Info::fileDate>(As::Long),   field<&Info::fileTime>(As::Long),
};
constexpr RecordForm<Info> kForm{322, 0x700, 2, kSteps};

// A stamp that cannot be converted gives day 0 and second 0. A description whose file time was
// never set holds the same, so the two compare as equal.
DateTime dayAndSecondsOf(FILETIME stamp) {
  const std::optional<SYSTEMTIME> local = localTime(stamp);
  return local ? dateTimeOf(*local) : DateTime{0, 0};
}

}  // namespace

SubreportImportInfo::SubreportImportInfo()
    : onlyOnRequest(!GetNewObjectOptions().ReimportSubrptsOnFileOpen) {
  const DateTime now = dateTimeOf(localNow());
  importDate = now.day;
  importTime = now.seconds;
}

SubreportImportInfo::SubreportImportInfo(std::string_view path, DateTime imported, FILETIME stamp)
    : SubreportImportInfo(path, imported, !GetNewObjectOptions().ReimportSubrptsOnFileOpen, stamp) {}

SubreportImportInfo::SubreportImportInfo(std::string_view path, DateTime imported, bool onlyOnRequest,
                                         FILETIME stamp)
    : path(ToUNC(path)),
      importDate(imported.day),
      importTime(imported.seconds),
      onlyOnRequest(onlyOnRequest) {
  SetFileTime(stamp);
}

void SubreportImportInfo::SetFileTime(FILETIME stamp) {
  const DateTime local = dayAndSecondsOf(stamp);
  fileDate = local.day;
  fileTime = local.seconds;
}

bool SubreportImportInfo::IsFileTimeDifferent(FILETIME stamp) const {
  return dayAndSecondsOf(stamp) != DateTime{fileDate, fileTime};
}

ErrorCode SubreportImportInfo::SaveToStream(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  return Transfer(sink, *this, kForm);
}

ErrorCode SubreportImportInfo::LoadFromStream(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return Transfer(sink, *this, kForm);
}

}  // namespace vr
