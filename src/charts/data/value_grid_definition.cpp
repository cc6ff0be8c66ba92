/*
 * Creates value grid definitions from one table, which ties each kind to its record tag and to the
 * function that makes it. CreateOfKind searches the table by kind, CreateFromStream by the tag it
 * has read, and the new object then loads its own body.
 */
#include "charts/data/value_grid_definition.h"

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

using Grid = std::unique_ptr<RDValueGridDefinitionBase>;

template <class T>
ErrorCode makeGrid(RDReportDefinition& report, Grid& grid) {
  grid = std::make_unique<T>(report);
  return 0;
}

constexpr struct KindRow {
  ValueGridKind kind;
  uint16_t recordTag;
  ErrorCode (*make)(RDReportDefinition&, Grid&);
} kKinds[] = {
    {ValueGridKind::Detail, 294, makeGrid<RDDetailValueGridDefinition>},
    {ValueGridKind::Group, 287, makeGrid<RDGroupValueGridDefinition>},
    {ValueGridKind::CrossTab, 290, makeGrid<RDCrossTabValueGridDefinition>},
    {ValueGridKind::Olap, 292, createOlapValueGrid},
};
// A kind added to the enum without a row here stops the build.
static_assert(std::size(kKinds) == enumSize<ValueGridKind>());

// Member is the column to search: recordTag with 290 finds the CrossTab row. A value that no row
// has gives notSupported and a null grid.
template <auto Member, class T>
ErrorCode makeWhere(T wanted, RDReportDefinition& report, Grid& grid) {
  grid = nullptr;
  const auto row = std::ranges::find(kKinds, wanted, Member);
  return row == std::end(kKinds) ? QMSetError(error::notSupported) : row->make(report, grid);
}

}  // namespace

ErrorCode RDValueGridDefinitionBase::CreateOfKind(ValueGridKind kind, RDReportDefinition& report,
                                                  Grid& grid) {
  return makeWhere<&KindRow::kind>(kind, report, grid);
}

ErrorCode RDValueGridDefinitionBase::CreateFromStream(QMTSLVStream& stream, Grid& grid) {
  grid = nullptr;
  RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  // The caller's pointer is set only after the body has loaded; on failure the half-read
  // definition is destroyed here.
  Grid read;
  if (auto e = makeWhere<&KindRow::recordTag>(tag, *report, read)) return e;
  if (auto e = read->LoadTSLVBody(stream)) return e;
  grid = std::move(read);
  return 0;
}

void RDValueGridDefinitionBase::SetPlacement(const RDAreaPair* pair) {
  // Negative group numbers become 0, the report's level; cast directly, -1 would turn into 65535.
  // No pair also means 0.
  level_ = pair ? uint16_t(std::max<int16_t>(pair->GetGroupNumber(), 0)) : 0;
}

}  // namespace vr
