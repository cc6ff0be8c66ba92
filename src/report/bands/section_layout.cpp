/*
 * Saves and reads the layout record through one table of steps, which fixes the order of the
 * fields for both directions and serves both the record stream and the older archive.
 */
#include "report/bands/section_layout.h"

#include "report/bands/design_limits.h"
#include "report/formats/format.h"

namespace vr {
namespace {

using V = SectionLayoutRecord;
constexpr uint16_t kArchiveWithGroups = kArchiveVersion + 1;
constexpr Step<V> kSteps[] = {
    field<&V::labelName>(As::Text),
    field<&V::labelText>(As::Text),
    field<&V::width>(As::Long),
    field<&V::height>(As::Long),
    field<&V::horizontalGap>(As::Long),
    field<&V::verticalGap>(As::Long),
    field<&V::printingDirection>(As::Compact),
    field<&V::formatGroups>(As::Short, {.since = kArchiveWithGroups}),
};
constexpr RecordForm<V> kForm{108, kRecordVersion, 1, kSteps};
constexpr RecordForm<V> kArchiveForm{0, kArchiveWithGroups, 0, kSteps};

}  // namespace

ErrorCode V::SaveTSLV(QMTSLVStream& stream) const {
  V stored = *this;
  // The lengths are limited in a copy, so saving leaves the record itself as it was.
  for (int32_t* length : {&stored.width, &stored.height, &stored.horizontalGap, &stored.verticalGap})
    *length = limitedLength(*length);
  FieldSink sink(stream, true);
  return Transfer(sink, stored, kForm);
}

ErrorCode V::ReadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return Transfer(sink, *this, kForm);
}

ErrorCode V::ReadArchived(QMArchive& archive) {
  // A storing archive is refused before the record is touched. After that the record is reset, so
  // a field that the archive lacks ends with its default.
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  FieldSink sink(archive);
  *this = {};
  return Transfer(sink, *this, kArchiveForm);
}

}  // namespace vr
