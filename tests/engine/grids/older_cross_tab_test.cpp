// A cross-tab as an older report's archive holds it.
#include <doctest/doctest.h>

#include "support/cross_tab.h"
#include "support/older_grid.h"

using namespace vr;

namespace {

enum class Fault { None, OtherVersion, ForeignCell, NoCell, StrayColumn };

// One row, one column and their cell. Nothing is shown in them.
class OlderCrossTab : OlderGridWriter {
 public:
  explicit OlderCrossTab(Fault fault) : fault_(fault) {}

  std::string bytes() {
    return stored::asArchive([&](QMArchive& archive) {
      out_ = &archive;
      archive.MapObject(&section_);
      beginGrid("RDCrossTabObject", fault_ == Fault::OtherVersion ? 1281 : 1280);
      words({1, 0});                   // shows lines
      longs({7, 400, 500, 300, 200});  // the grid option, the bands, where it was placed
      longs({fault_ == Fault::NoCell ? 0 : 1});
      if (fault_ != Fault::NoCell) writeCell();
      longs({1});
      writeGroup(row_, "RDCrossTabRow");
      longs({1});
      writeGroup(column_, fault_ == Fault::StrayColumn ? "RDCrossTabRow" : "RDCrossTabColumn");
      return ErrorCode{};
    });
  }

 private:
  void writeCell() {
    begin(cell_, "RDCrossTabCell");
    longs({100, 100});
    words({0});
    longs({500, 400, 200, 200});
    words({1280});  // its objects: none
    longs({0, 0});
    words({0, 0});
    object(&grid_);
  }
  void writeGroup(CObject& group, const char* className) {
    begin(group, className);
    longs({-1, 200, 200, 500, 400});  // no colour; size and position
    longs({fault_ == Fault::NoCell ? 0 : 1});
    if (fault_ != Fault::NoCell) object(fault_ == Fault::ForeignCell ? nullptr : &cell_);
    words(
        {0, 1280, 0, 0, 0, 0, 0, 0});  // no label; options: field, condition, order, ..., group, named groups
    must(out_->WriteString(""));
    words({0, 0});
    must(out_->WriteString(""));
    words({0, 0, 0});  // neither name nor ordering formula; no total
    object(&grid_);
  }

  Fault fault_;
};

}  // namespace

TEST_CASE("A cross-tab of an older report has its rows, columns and cells") {
  const struct {
    Fault fault;
    uint32_t result;
  } cases[] = {{Fault::None, 0},
               {Fault::OtherVersion, error::unsupportedVersion.value},
               {Fault::ForeignCell, error::notSupported.value},
               {Fault::NoCell, error::notSupported.value},
               {Fault::StrayColumn, error::notSupported.value}};
  for (const auto& c : cases) {
    CAPTURE(int(c.fault));
    TestReport report;
    QMMemFile file(OlderCrossTab(c.fault).bytes());
    QMArchive archive(file, CArchive::load, &report.document());
    archive.MapObject(&report.details());
    std::unique_ptr<RDCrossTabObject> read;
    REQUIRE(archive.ReadObject(read).value == c.result);
    if (c.result) continue;
    const RDCrossTabDefinition& grid = read->GetDefinition();
    CHECK(grid.GetCount(Axis::Rows) == 1);
    CHECK(grid.GetCount(Axis::Columns) == 1);
    CHECK(grid.GetCellAt(0) == grid.FindCell(*grid.GetAt(Axis::Rows, 0), *grid.GetAt(Axis::Columns, 0)));
    CHECK(read->GetPosition() == Point{300, 200});
    CHECK(read->GetStyle().options.gridOption == 7);
  }
}
