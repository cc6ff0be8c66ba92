// Damaged slices of a cube are refused or read without harm, from records, from the clipboard and from an
// older report's archive. The input: 1 byte which form, then changes of 2 bytes where and 1 byte what; or an
// archive.
#include "olap/cubes/slice_condition.h"
#include "report/bands/section_layout.h"
#include "support/damaged_bytes.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// One member, or members by two fields. No cube is ever opened.
RDOlapGridQualifyDimCondition::Kept makeSlice(TestReport& report, bool byFields) {
  RDFieldManager& fields = report.fields();
  RDOlapCubeInfo& cube = report.definition().GetCubeManager().AddCube(RDOlapCubeInfo({.cubeName = "Sales"}));
  RDOlapDimensionFieldDefinition* dimension = nullptr;
  must(findDimensionField(fields, cube, "Date", dimension));
  auto slice = std::make_unique<RDOlapGridQualifyDimCondition>(*dimension);
  slice->SetMemberName("\\\\Date\\\\2024");
  if (!byFields) return slice;
  std::vector<RDFieldDefinition*> generations(2);
  for (uint16_t i = 0; i < 2; ++i)
    must(fields.GetGenerationField(*dimension, uint16_t(i + 1), generations[i]));
  slice->SetFields(generations);
  auto selection = makeRef<RDOlapDimensionSelection>("Date");
  must(selection->AddMember("\\\\Date", 1));
  slice->SetSelection(std::move(selection));
  return slice;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 1) return 0;
  const auto damaged = [&](const std::string& bytes) {
    return withChanges(bytes, data + 1, size - 1);
  };
  TestReport report;
  const auto model = makeSlice(report, data[0] & 1);
  RDOlapGridQualifyDimCondition read;
  std::string bytes;
  if (data[0] & 2) {
    must(report.write(bytes, [&](QMTSLVStream& stream) { return model->SaveTSLV(stream); }));
    if (report.read(damaged(bytes), [&](QMTSLVStream& stream) { return read.LoadTSLV(stream); })) return 0;
  } else if (data[0] & 4) {
    QMMemFile file;
    QMArchive out(file, QMArchive::store);
    must(model->StoreToArchive(out));
    must(out.Close());
    QMMemFile copied(damaged(file.GetBytes()));
    QMArchive in(copied, QMArchive::load);
    if (read.LoadFromArchive(in, report.fields())) return 0;
  } else {
    QMMemFile file(std::string(data + 1, data + size));
    QMArchive archive(file, CArchive::load, &report.document());
    if (guarded([&] { return read.SerializeEx(archive); })) return 0;
  }
  static_cast<void>(report.write(bytes, [&](QMTSLVStream& stream) { return read.SaveTSLV(stream); }));
  return 0;
}
