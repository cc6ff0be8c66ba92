// An OLAP grid as an older report's archive holds it.
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "support/older_grid.h"

using namespace vr;

namespace {

enum class Fault { None, OtherVersion, StrayColumn, NoSelection };

// Two rows that share a selection, one column, and the cell of the second row. The archive refers to the cube
// and the fields, which came before.
class OlderOlapGrid : OlderGridWriter {
 public:
  OlderOlapGrid(TestReport& report, Fault fault) : fault_(fault) {
    RDOlapCubeInfo& cube =
        report.definition().GetCubeManager().AddCube(RDOlapCubeInfo({.cubeName = "Sales"}));
    cube_ = Ref(&cube);
    for (size_t i = 0; i < 3; ++i) {
      RDOlapDimensionFieldDefinition* dimension = nullptr;
      must(findDimensionField(report.fields(), cube, i < 2 ? "Region" : "Date", dimension));
      must(report.fields().GetGenerationField(*dimension, i == 1 ? 2 : 1, generations_[i]));
    }
  }
  // Both sides know them by the same numbers.
  void mapKnown(QMArchive& archive, const CObject* section) {
    archive.MapObject(section);
    archive.MapObject(cube_.get());
    for (RDFieldDefinition* field : generations_) archive.MapObject(field);
  }
  std::string bytes() {
    return stored::asArchive([&](QMArchive& archive) {
      out_ = &archive;
      mapKnown(archive, &section_);
      beginGrid("RDOlapGridObject", 1280);
      words({0, 1});                   // shows lines, the other way round than a cross-tab
      longs({7, 400, 500, 300, 200});  // the grid option, the bands, where it was placed
      longs({1});
      writeCell();
      longs({2});
      writeGroup(outer_, "RDOlapGridRow", 0);
      writeGroup(row_, fault_ == Fault::StrayColumn ? "RDOlapGridColumn" : "RDOlapGridRow", 1);
      longs({1});
      writeGroup(column_, "RDOlapGridColumn", 2);
      words({uint16_t(fault_ == Fault::OtherVersion ? 1281 : 1280)});
      object(cube_.get());
      longs({0});  // no slices
      words({0});  // shows names
      return ErrorCode{};
    });
  }

 private:
  void writeCell() {
    begin(cell_, "RDOlapGridCell");
    longs({100, 100});
    words({0});
    longs({500, 400, 200, 200});
    words({1280, 0});  // no object
    object(&grid_);
  }
  void writeGroup(CObject& group, const char* className, size_t i) {
    const bool hasCell = i > 0;
    begin(group, className);
    longs({-1, 200, 200, 500, 400});  // no colour; size and position
    longs({hasCell});
    if (hasCell) object(&cell_);
    words({0, 1280});  // no label; the condition
    if (fault_ == Fault::NoSelection)
      object(nullptr);
    else if (i == 1)
      object(&selections_[0]);
    else
      writeSelection(selections_[i / 2], i ? "Date" : "Region", i ? 1 : 2);
    object(generations_[i]);
    words({0});  // no total
    longs({0, 0});
    words({hasCell});
    object(&grid_);
  }
  void writeSelection(CObject& selection, const char* dimension, uint16_t lastGeneration) {
    begin(selection, "RDOlapDimensionSelection", 1281);
    must(out_->WriteOptionalString(dimension));
    words({1, lastGeneration, 0, 1280, 0});  // all members
  }

  Fault fault_;
  Ref<RDOlapCubeInfo> cube_;
  RDFieldDefinition* generations_[3] = {};
  CObject outer_, selections_[2];
};

}  // namespace

TEST_CASE("An OLAP grid of an older report has its dimensions, and a heading that is not placed") {
  const struct {
    Fault fault;
    uint32_t result;
  } cases[] = {{Fault::None, 0},
               {Fault::OtherVersion, error::unsupportedVersion.value},
               {Fault::StrayColumn, error::notSupported.value},
               {Fault::NoSelection, error::unsupportedVersion.value}};
  for (const auto& c : cases) {
    CAPTURE(int(c.fault));
    TestReport report;
    OlderOlapGrid older(report, c.fault);
    QMMemFile file(older.bytes());
    QMArchive archive(file, CArchive::load, &report.document());
    older.mapKnown(archive, &report.details());
    std::unique_ptr<RDOlapGridObject> read;
    REQUIRE(archive.ReadObject(read).value == c.result);
    if (c.result) continue;
    const RDOlapGridDefinition& grid = read->GetDefinition();
    CHECK(grid.GetDimensionCount(Axis::Rows) == 1);
    CHECK(grid.GetDimension(Axis::Rows, 0)->dimension == "Region");
    CHECK(grid.GetCount(Axis::Rows) == 2);
    CHECK(grid.GetDimension(Axis::Columns, 0)->dimension == "Date");
    CHECK(grid.GetCubeInfo() == report.definition().GetCubeManager().GetCubeInfos()[0].get());
    CHECK_FALSE(grid.GetUseAliases());
    CHECK(read->GetHeading()->GetPlacement() == OLAPItemEntry::None);
    CHECK(read->GetPosition() == Point{300, 200});
  }
}
