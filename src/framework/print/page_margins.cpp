// Stored as four longs: left, right, top, bottom. In an archive a version comes before them.
#include "framework/print/page_margins.h"

#include "framework/objects/record_form.h"

namespace vr {
namespace {

// The order here is the stored order, for archives and records alike; moving a line would swap
// sides in what is already stored.
constexpr Step<PageMargins> kSteps[] = {
    field<&PageMargins::left>(As::Long),
    field<&PageMargins::right>(As::Long),
    field<&PageMargins::top>(As::Long),
    field<&PageMargins::bottom>(As::Long),
};
constexpr RecordForm<PageMargins> kArchiveForm{.version = 0x500, .steps = kSteps, .oldestVersion = 0x500};

}  // namespace

PageMargins& PageMargins::Merge(const PageMargins& other) {
  // A side that is kNotSet in the other keeps its value here, while 0 counts as set: 1440 merged
  // with 0 gives 0.
  for (auto side : {&PageMargins::left, &PageMargins::right, &PageMargins::top, &PageMargins::bottom})
    if (other.*side != kNotSet) this->*side = other.*side;
  return *this;
}

ErrorCode PageMargins::SerializeEx(QMArchive& archive) {
  FieldSink sink(archive);
  return Transfer(sink, *this, kArchiveForm);
}

ErrorCode PageMargins::Write(QMTSLVStream& stream) const {
  FieldSink sink(stream, true);
  // The steps take a mutable object in both directions, so this const method hands them a copy.
  PageMargins copy = *this;
  return TransferFields<PageMargins>(sink, copy, kSteps);
}

ErrorCode PageMargins::Read(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return TransferFields<PageMargins>(sink, *this, kSteps);
}

}  // namespace vr
