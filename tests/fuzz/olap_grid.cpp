// Damaged OLAP grids are refused or read without harm, from records and from the clipboard, and as an older
// report's archive. The input: 1 byte which form, then changes of 2 bytes where and 1 byte what; or an
// archive.
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "platform/ole/ole.h"
#include "report/bands/section_layout.h"
#include "report/objects/object_clipboard.h"
#include "support/damaged_bytes.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Selects the generations of a dimension from the first to the last, both included.
Ref<RDOlapDimensionSelection> levels(std::string dimension, int16_t first, int16_t last) {
  auto selection = makeRef<RDOlapDimensionSelection>(std::move(dimension));
  selection->firstGeneration = first;
  selection->lastGeneration = last;
  return selection;
}

// No cube is ever opened, so the heading has no texts.
std::unique_ptr<RDOlapGridObject> makeGrid(TestReport& report) {
  auto grid = RDOlapGridObject::CreateNew(report.details(), RDOlapCubeInfo({.cubeName = "Sales"}),
                                          std::make_unique<RDOlapGridStyle>());
  RDOlapDimensionFieldDefinition* product = nullptr;
  // The slice condition below refers to this field, so it has to be found first.
  must(findDimensionField(report.fields(), *grid->GetDefinition().GetCubeInfo(), "Product", product));
  RDOlapGridQualifyDimConditionList slices;
  slices.push_back(std::make_unique<RDOlapGridQualifyDimCondition>(*product));
  // Escaped in the source, the name is \\Product\\Toys, with two backslashes before each part.
  slices[0]->SetMemberName("\\\\Product\\\\Toys");
  PerAxis<RDOlapSelectionList> dimensions;
  // The rows take two dimensions and the columns one. Product stands on neither axis and only
  // slices the cube, so the stored grid has all three uses of a dimension to damage.
  dimensions.rows = {levels("Region", 1, 2), levels("Measures", 1, 1)};
  dimensions.columns = {levels("Date", 2, 3)};
  must(grid->GetDefinition().SetRowsAndColumns(dimensions, slices));
  return grid;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 1) return 0;
  // Skips the byte that chose the form. The model is first written undamaged, so a change hits
  // bytes that are otherwise well formed.
  const auto damaged = [&](const std::string& bytes) {
    return withChanges(bytes, data + 1, size - 1);
  };
  TestReport report;
  const auto model = makeGrid(report);
  std::unique_ptr<RDReportObject> read;
  std::string bytes;
  // The remainder chooses the form: 0, 3 and 6 give records, 1, 4 and 7 the clipboard, 2, 5 and 8
  // the archive.
  if (data[0] % 3 == 0) {
    must(report.write(bytes, [&](QMTSLVStream& stream) { return model->SaveTSLV(stream); }));
    // The status is dropped because a refusal is as good as a reading. After a refusal the object
    // may still be null.
    static_cast<void>(report.read(damaged(bytes), [&](QMTSLVStream& stream) {
      return RDReportObject::CreateFromStream(stream, &report.details(), read);
    }));
  } else if (data[0] % 3 == 1) {
    COleDataSource clipboard;
    must(model->CopyToClipboard(clipboard, {}));
    // The argument is worked out before the call, so the damage is done to what the model has just
    // put there, and the result is then offered under the same format.
    clipboard.CacheGlobalData(objectClipboardFormat(), damaged(*clipboard.data(objectClipboardFormat())));
    static_cast<void>(RDReportObject::CreateFromDataObject(clipboard, &report.details(), read));
  } else {
    // Here the input is the archive itself, not changes to a stored one. The grid read from it is
    // local, so the steps at the end are skipped.
    QMMemFile file(std::string(data + 1, data + size));
    QMArchive archive(file, CArchive::load, &report.document());
    RDOlapGridObject older;
    static_cast<void>(guarded([&] { return older.SerializeEx(archive); }));
  }
  // The cast gives null both when nothing was read and when damage made the record one of another
  // kind of object.
  if (auto* grid = dynamic_cast<RDOlapGridObject*>(read.get())) {
    static_cast<void>(grid->Pivot());
    static_cast<void>(report.write(bytes, [&](QMTSLVStream& stream) { return grid->SaveTSLV(stream); }));
  }
  return 0;
}
