/*
 * Holds the choices of the OLAP expert and keeps them consistent, from the reading of a grid until
 * the user confirms. Start makes a report, or copies an existing grid's cube, sides, slices and
 * options into the settings and gives field-driven slices the groups that make their pages.
 * Afterwards SetCube and SetDimensions replace parts of the choice, while FollowSlices and the
 * removing functions bring the heading and the groups back in step with it. They share
 * settings.olapGrid, which the constructor creates. Finish comes last, because it drops the groups
 * if no slice has pages.
 */
#include "designer/olap/expert/expert_data.h"

#include <algorithm>
#include <map>

#include "database/access/registry/driver_registry.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/database_definition.h"
#include "designer/database/choosers/table_names.h"
#include "designer/grids/grid_styles.h"
#include "framework/app/message.h"
#include "olap/cubes/cube_fields.h"
#include "olap/cubes/slice_condition.h"
#include "olap/cubes/text_scrambler.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/definition/verification.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

RDOlapGridObject* gridIn(const RDSection& section) {
  // The first grid in the order of the section's objects wins; further grids in the same section
  // are not looked at.
  for (auto& object : section.GetObjects())
    if (auto* grid = dynamic_cast<RDOlapGridObject*>(object.get())) return grid;
  return nullptr;
}

bool showsSameSides(const RDOlapGridDefinition& some, const RDOlapGridDefinition& other) {
  // Cubes are compared by identity, not by content. The counts are compared before the dimensions,
  // so an index that is valid in one grid is valid in the other: with two row dimensions against
  // three, GetDimension isn't called for the rows at all.
  return some.GetCubeInfo() == other.GetCubeInfo() && std::ranges::all_of(kAxes, [&](Axis axis) {
           bool same = some.GetDimensionCount(axis) == other.GetDimensionCount(axis);
           for (size_t i = 0; same && i < some.GetDimensionCount(axis); ++i)
             same = some.GetDimension(axis, i)->Equals(*other.GetDimension(axis, i));
           return same;
         });
}

// A page dimension repeats the grid in the header of each of its groups. The grid of an outer group has only
// some of the dimension's members, the innermost one has all.
const RDOlapGridObject& innermostOf(const RDReportDefinition& report, const RDOlapGridObject& grid) {
  if (grid.GetSection()->GetAreaKind() != AreaKind::Group) return grid;
  // Runs from the highest group number down to the grid's own. With three groups and a grid in
  // group 0 it visits 2, 1 and 0, so the deepest match is found first, and a grid in the header of
  // the innermost group finds itself. The test comes before the decrement, which keeps the
  // unsigned counter from being used after it wraps below 0.
  for (uint16_t n = report.GetNumberOfGroups(); n-- > grid.GetGroupNumber();)
    for (auto& section : report.GetGroupAreaPair(n)->GetHeaderArea().GetSections())
      for (auto& object : section->GetObjects())
        if (const auto* inner = dynamic_cast<const RDOlapGridObject*>(object.get());
            inner && showsSameSides(grid.GetDefinition(), inner->GetDefinition()))
          return *inner;
  return grid;
}

// The result is false in every case, so that a check can be written as a condition followed by ||
// and this call. The message then appears only when the condition fails.
bool tellMissing(CWnd* expert, uint32_t text) {
  QMMessageBox(expert, resourceText(text), expert->GetWindowText(), MB_OK | MB_ICONINFORMATION);
  return false;
}

}  // namespace

// ---- The grid, and where one goes

RDOlapGridObject* FindOlapGrid(const RDReportDefinition& report) {
  const auto& sections = report.GetSections();
  const int32_t details = report.GetSectionIndex(report.GetSection(AreaKind::Detail));
  // With sections 0 to 6 and the details at 3, the order is 3, 2, 1, 0 and then 4, 5, 6. The
  // counter is signed because it has to fall to -1 to end this loop.
  for (int32_t i = details; i >= 0; --i)
    if (RDOlapGridObject* grid = gridIn(*sections[size_t(i)])) return grid;
  for (size_t i = size_t(details + 1); i < sections.size(); ++i)
    if (RDOlapGridObject* grid = gridIn(*sections[i])) return grid;
  return nullptr;
}

RDOlapGridObject* FindGridOfExpert(const ReportExpertInfo& settings, const RDArea& header) {
  const ExpertOlapGrid& edited = *settings.olapGrid;
  RDOlapGridObject* first = nullptr;
  for (RDReportObject* object : settings.snapshot->olapGridObjects) {
    if (object->GetSection()->GetArea() != &header) continue;
    // The cast is not checked, so the snapshot's list must hold nothing but OLAP grids.
    auto* grid = static_cast<RDOlapGridObject*>(object);
    // The edited grid wins even if another grid of the same cube stands before it in the list.
    // That is why such a grid is only remembered in first, and the search goes on.
    if (grid == edited.gridObject) return grid;
    if (!first && grid->GetDefinition().GetCubeInfo() == edited.cube.get()) first = grid;
  }
  return first;
}

RDAreaPair& FindGroupAreaPair(const RDReportDefinition& report, const RDFieldDefinition& field) {
  // The loop ends at the first number without a group. Fields are compared by identity, and if two
  // groups have the same field, the one with the lower number is returned.
  for (uint16_t n = 0; RDGroupAreaPair* pair = report.GetGroupAreaPair(n); ++n)
    if (pair->GetGroupOptions().GetConditionField() == &field) return *pair;
  return *report.GetReportAreaPair();
}

bool SameOlapChoices(const OlapGridChoice& a, const OlapGridChoice& b) {
  const auto sameMembers = [](const Ref<RDOlapDimensionSelection>& one,
                              const Ref<RDOlapDimensionSelection>& other) {
    return one->Equals(*other);
  };
  // Slices are matched by the name of their dimension, so their order doesn't matter here. A
  // dimension that is sliced in a alone makes the choices differ, and so does another order of the
  // fields.
  const auto sameFields = [&](const auto& slice) {
    const auto* other = FindSlice(b.slices, slice->GetDimensionName());
    return other && other->GetFields() == slice->GetFields();
  };
  // Reduces each reference to the field it points to, so that two choices with references of their
  // own can be equal. The order of the names in the heading counts.
  const auto headingOf = [](const OlapGridChoice& choice) {
    std::vector<const RDFieldDefinition*> dimensions;
    for (const FieldReference& field : choice.heading.dimensions) dimensions.push_back(field.get());
    return std::tuple(choice.heading.placement, choice.heading.verticalSpacing,
                      choice.heading.horizontalSpacing, dimensions);
  };
  return std::ranges::all_of(kAxes,
                             [&](Axis axis) {
                               // Outermost first, both lists must agree in length and order: the
                               // same dimensions nested the other way round make another grid.
                               return std::ranges::equal(a.dimensions[axis], b.dimensions[axis], sameMembers);
                             }) &&
         SameSlices(a.slices, b.slices) && std::ranges::all_of(a.slices, sameFields) &&
         a.options == b.options && headingOf(a) == headingOf(b);
}

// ---- Beginning and end

OLAPGridExpertData::OLAPGridExpertData(ReportExpertInfo& settings, OlapExpertStart start)
    : settings_(settings), start_(std::move(start)) {
  // Reads the member and not the parameter, whose strings have been moved away by now.
  start_.connectionString = UnscrambleText(start_.connectionString);
  // Replaces what an earlier run may have left in the settings. The accessors choice(), grid() and
  // GetCube() dereference this object without a test.
  settings.olapGrid = std::make_unique<ExpertOlapGrid>();
}

ErrorCode OLAPGridExpertData::Start() {
  const CWaitCursor wait;
  settings_.expertKind = ExpertKind::Olap;
  // A new report has no grid to read, so whatever the caller said about a grid plays no part here.
  if (!settings_.document) return settings_.CreateDocument();
  return start_.makesGrid ? ErrorCode(0) : startFromReport();
}

ErrorCode OLAPGridExpertData::startFromReport() {
  ExpertOlapGrid& edited = *settings_.olapGrid;
  // A grid named by the caller goes before the one that the search would find, which matters in a
  // report with several grids.
  edited.gridObject = start_.grid ? start_.grid : FindOlapGrid(report());
  if (edited.gridObject)
    if (auto e = CheckOnOpen(report())) return e;
  if (auto e = settings_.InitFromReport()) return e;
  settings_.expertKind = edited.gridObject ? ExpertKind::Olap : ExpertKind::Standard;
  // The kind is Standard by now, and cube and choice stay as the constructor left them.
  if (!edited.gridObject) return 0;
  edited.cube = Ref<RDOlapCubeInfo>(edited.gridObject->GetDefinition().GetCubeInfo());
  edited.choice = ReadOlapGridChoices(*edited.gridObject);
  // An existing grid counts as having colours of its own. SetDimensions therefore moves its
  // colours along with the generations instead of leaving them at their places.
  style().style = kCustomGridStyle;
  for (auto& slice : choice().slices) {
    // The slice has fields to make pages from but no members yet, so these are built before the
    // slice is used further.
    if (slice->IsFieldDrivenWithoutSelection())
      if (auto e = slice->BuildSelectionFromFields()) return e;
    // A group by one of the fields is enough to leave the groups as they are. Otherwise each field
    // is inserted at the front: fields A and B before an existing group X give the order B, A, X.
    const std::vector<RDFieldDefinition*> fields = slice->GetFields();
    // Who has deleted the group of one generation doesn't want it back.
    if (std::ranges::any_of(settings_.groups, [&](auto& group) {
          return std::ranges::count(fields, group->options.GetConditionField()) > 0;
        }))
      continue;
    // The last field's group becomes the outermost.
    for (RDFieldDefinition* field : fields)
      settings_.groups.InsertAt(At{0}, std::make_unique<GroupWizardInfo>(RDGroupOptions(field)));
  }
  // The list is made anew from the groups, after the loop above, so that it includes the fields of
  // groups just added. A field by which two groups are made is entered once, and a group without a
  // field adds nothing.
  settings_.fields.clear();
  for (auto& group : settings_.groups)
    if (RDFieldDefinition* field = group->options.GetConditionField();
        field && !std::ranges::count(settings_.fields, field, &FieldReference::get))
      settings_.AddField(*field);
  return 0;
}

void OLAPGridExpertData::Finish() {
  // One field-driven slice is enough to keep the groups. Without any, the grid is shown once and
  // all groups in the settings go, also those that were read from the report.
  const bool hasPages =
      std::ranges::any_of(choice().slices, [](auto& slice) { return slice->IsFieldDriven(); });
  if (!hasPages) settings_.groups.DeleteAll();
  // Nothing links the tables of a cube's dimensions, so each member of one meets all members of the others.
  if (IsNewGrid() || hasPages) report().GetDatabaseDefinition().options().cartesianProduct = true;
  settings_.finished = true;
}

// ---- The cube

ErrorCode OLAPGridExpertData::SetCube(RDOlapCubeInfo& cube) {
  // Choosing the present cube again must not reset the dimensions, slices and heading that the
  // user has arranged.
  if (&cube == GetCube()) return 0;
  // Keeps the cube alive through the steps below, until the choice takes it over.
  const Ref<RDOlapCubeInfo> chosen(&cube);
  std::vector<SQLTableName> tables;
  DBSessionHandle session = kNoSession;
  // Log-on, table list and default slices come before anything is cleared. If one of them fails,
  // the former choice is still whole.
  if (IsNewGrid()) {
    if (auto e = cube.LogOnToServer(/*driver=*/{}, session)) return e;
    const std::shared_ptr<DBSession> server = DBRegistry().LookupSession(session);
    if (!server) return QMSetError(error::serverNotOpened);
    if (auto e = ListServerTables(*server, tables)) return e;
  }
  OlapGridChoice begun;
  if (auto e = ResetOlapChoices(begun, report().GetFieldManager(), &cube)) return e;

  ExpertOlapGrid& edited = *settings_.olapGrid;
  settings_.groups.DeleteAll();
  settings_.fields.clear();
  // Cleared before the tables are replaced: if that fails, the function returns early and
  // GetCube() gives null, so that CheckCube stops the user instead of working with a cube whose
  // tables are missing.
  edited.cube = nullptr;
  // Goes through SetDimensions and not a plain assignment, because that also empties the aliases
  // and the user's own colours, which belong to generations of the former cube.
  SetDimensions({});
  edited.choice.slices.clear();
  edited.choice.heading.dimensions.clear();
  if (IsNewGrid())
    if (auto e = replaceTables(session, tables)) return e;
  edited.cube = chosen;
  // Only the slices are taken from the fresh choice. Other options, and the placement and spacing
  // of the heading, stay as the user set them.
  edited.choice.slices = std::move(begun.slices);
  for (auto& slice : edited.choice.slices)
    edited.choice.heading.dimensions.emplace_back(nullptr, slice->GetDimensionField());
  return 0;
}

// The report has the tables of one session. It is enough that one of them can be had.
ErrorCode OLAPGridExpertData::replaceTables(DBSessionHandle session,
                                            const std::vector<SQLTableName>& tables) {
  DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  // Removes index 0 each time, since the remaining tables move up.
  while (database.GetTableCount() > 0)
    if (auto e = database.RemoveTable(0)) return e;
  // Stands for the case that the server lists no table. Otherwise the last table that failed gives
  // the error, and it is returned only if none could be added.
  ErrorCode failure = QMSetError(error::databaseFileNotFound);
  for (const SQLTableName& table : tables) {
    const ErrorCode e =
        database.AddTable({.session = session, .location = table.location, .kind = table.kind});
    if (e) failure = e;
  }
  return database.GetTableCount() > 0 ? 0 : failure;
}

ErrorCode OLAPGridExpertData::FindDimensionField(std::string_view dimension,
                                                 RDOlapDimensionFieldDefinition*& field) const {
  // Cleared first, so that the caller finds null when no cube is chosen.
  field = nullptr;
  RDOlapCubeInfo* cube = GetCube();
  return cube ? findDimensionField(report().GetFieldManager(), *cube, dimension, field)
              : QMSetError(error::notSupported);
}

// A generation keeps its name, and the colour that the user has given it, wherever it stands now. The colours
// of a style belong to the places instead, and stay there.
void OLAPGridExpertData::SetDimensions(PerAxis<RDOlapSelectionList> dimensions) {
  struct Look {
    std::string alias;
    Color colour = kNoColour;
  };
  OLAPGridOptions& options = choice().options;
  const bool ownColours = style().style == kCustomGridStyle;
  // The side is not part of the key. A generation that moves from the rows to the columns
  // therefore finds its name and colour again.
  std::map<std::pair<std::string, int>, Look> looks;  // by dimension and generation
  // Places are counted through all generations of a side, not per dimension. If the rows hold Time
  // from generation 2 with two generations, then Product with generation 1, the places 0, 1 and 2
  // belong to (Time, 2), (Time, 3) and (Product, 1). A key that is new gets an empty name and no
  // colour.
  const auto forEachLook = [&](auto visit) {
    for (Axis axis : kAxes) {
      size_t place = 0;
      for (const auto& selection : choice().dimensions[axis])
        for (size_t i = 0; i < selection->GetGenerationCount(); ++i)
          visit(axis, place++, looks[{selection->dimension, int(selection->firstGeneration + i)}]);
    }
  };
  // Must run before the dimensions are replaced, because it walks the old ones to learn which
  // generation stands at which place.
  forEachLook([&](Axis axis, size_t place, Look& look) {
    look = {options.GetAlias(axis, place), options.GetColour(axis, place)};
  });
  choice().dimensions = std::move(dimensions);
  // Emptied before the second pass, which writes only to places in use. With two generations left
  // of three, place 2 would otherwise keep the name of one that is gone.
  options.aliases = {};
  if (ownColours) options.colours = {};
  forEachLook([&](Axis axis, size_t place, const Look& look) {
    options.SetAlias(axis, place, look.alias);
    if (ownColours) options.SetColour(axis, place, look.colour);
  });
}

// ---- What pages need

bool OLAPGridExpertData::HasRowsAndColumns() const {
  // Both sides need at least one dimension; rows alone are not enough.
  return std::ranges::none_of(kAxes, [&](Axis axis) { return choice().dimensions[axis].empty(); });
}

bool OLAPGridExpertData::CheckCube(CWnd* expert) const {
  return GetCube() || tellMissing(expert, textId::olapCubeMissing);
}

bool OLAPGridExpertData::CheckRowsAndColumns(CWnd* expert) const {
  return HasRowsAndColumns() || tellMissing(expert, textId::olapRowsColumnsMissing);
}

// ---- What goes with the slices

ErrorCode OLAPGridExpertData::ReadPage(const RDOlapGridQualifyDimCondition& slice,
                                       std::unique_ptr<RDOlapGridQualifyDimCondition>& page) const {
  const std::string dimension = slice.GetDimensionName();
  const auto sliceIn = [&](const RDOlapGridObject& grid) {
    return FindSlice(grid.GetDefinition().GetSlices(), dimension);
  };
  // Without a better source the slice itself is copied. opened stays null for a new grid, and also
  // when the grid in the report doesn't slice this dimension.
  const RDOlapGridQualifyDimCondition *opened = grid() ? sliceIn(*grid()) : nullptr, *whole = &slice;
  // Equal fields mean that the user hasn't chosen others since the expert was opened. Only then do
  // the members in the innermost grid still belong to this slice.
  if (opened && opened->GetFields() == slice.GetFields())
    if (const RDOlapGridObject& innermost = innermostOf(report(), *grid()); &innermost != grid())
      if (const auto* inner = sliceIn(innermost); inner && inner->IsFieldDriven()) whole = inner;
  // The page belongs to the caller, who can change it without touching the choice. Missing members
  // are built in the copy too, not in the slice.
  page = RDOlapGridQualifyDimCondition::CreateCopy(*whole);
  return page->IsFieldDrivenWithoutSelection() ? page->BuildSelectionFromFields() : ErrorCode(0);
}

void OLAPGridExpertData::FollowSlices(const std::vector<std::string>& slicedBefore) {
  // A dimension on a side shows its members inside the grid, so it can't also divide the report
  // into groups.
  for (Axis axis : kAxes)
    for (const auto& selection : choice().dimensions[axis]) RemoveGroupsOfDimension(selection->dimension);
  std::vector<FieldReference>& shown = choice().heading.dimensions;
  std::erase_if(shown, [&](const FieldReference& field) {
    return std::ranges::none_of(choice().slices,
                                [&](auto& slice) { return slice->GetDimensionField() == field.get(); });
  });
  // Only dimensions that were not sliced before are added. With Year sliced before and Region new,
  // Region goes to the end, while a Year that the user took out of the heading stays out.
  for (const auto& slice : choice().slices)
    if (!std::ranges::count(slicedBefore, slice->GetDimensionName()))
      shown.emplace_back(nullptr, slice->GetDimensionField());
}

void OLAPGridExpertData::RemoveGroupsOfDimension(std::string_view dimension) {
  // Runs backwards, because a deletion moves only the groups behind it, which have been visited
  // already.
  for (int32_t i = settings_.groups.GetSize(); i-- > 0;)
    if (const RDFieldDefinition* field = settings_.groups[i]->options.GetConditionField();
        field && IsFieldOfDimension(dimension, *field))
      settings_.groups.DeleteAt(i);
}

void OLAPGridExpertData::RemoveGroupsBy(const std::vector<RDFieldDefinition*>& fields) {
  for (int32_t i = settings_.groups.GetSize(); i-- > 0;)
    if (std::ranges::count(fields, settings_.groups[i]->options.GetConditionField()))
      settings_.groups.DeleteAt(i);
}

void OLAPGridExpertData::RemoveGroupsOfEmptySlices() {
  // A slice without fields makes no pages, so a group by its dimension would have no use for the
  // grid.
  for (auto& slice : choice().slices)
    if (!slice->IsFieldDriven()) RemoveGroupsOfDimension(slice->GetDimensionName());
}

}  // namespace vr
