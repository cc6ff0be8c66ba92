/*
 * Inserts, deletes, reorders and changes the groups of a report so that each step can be taken
 * back. Groups are remembered by number and looked up again on each run, and their options are
 * kept as snapshots. What depends on the groups, such as charts and the order of the alerts, is
 * kept before the groups are touched and restored after they are back. Follow-up work, such as
 * inserting or widening the names, runs as further commands whose undo comes before that of the
 * group itself.
 */
#include "report/commands/groups/group_commands.h"

#include <algorithm>
#include <numeric>

#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "report/bands/areas.h"
#include "report/bands/bands.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/groups/kept_options.h"
#include "report/commands/objects/followers.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/drawing_end.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "report/objects/drawing_object.h"
#include "report/objects/group_naming.h"
#include "text_ids.h"

namespace vr {
namespace {

// Used in the constructors' initializers, which cannot return an error code, so a failure is
// thrown here.
Snapshot newOptions(const RDReportDocument& report, const RDGroupOptions& options) {
  Snapshot kept;
  QMThrowError(keepGroupOptions(*report.GetReportDefinition(), options, kept));
  return kept;
}

// Runs until a number has no group. The index in the answer is therefore the group's present
// number, with the innermost group last.
std::vector<RDGroupAreaPair*> allGroups(const RDReportDefinition& report) {
  std::vector<RDGroupAreaPair*> groups;
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) groups.push_back(group);
  return groups;
}

// Named groups are called by texts, whatever their field.
int32_t widestNameOf(const RDGroupOptions& options, const LogicalFont& font) {
  // Without specified groups there are no names to measure, and 0 leaves the caller's width as it
  // is.
  const RDValueRangeList* named = options.GetSpecifiedGroups();
  if (!named) return 0;
  int32_t widest = 0;
  const auto take = [&](const std::string& name) {
    widest = std::max(widest, font.GetAdvances().width(name));
  };
  for (const RDValueRange& group : named->ranges) take(group.name);
  // The name for the others counts only when they are gathered in a group of their own.
  if (named->othersMode == OthersMode::Together) take(options.GetSpecifiedOthersName());
  return widest;
}

// The size of the object that shows a group's name when the group is new; none without a font.
Size sizeOfNewName(RDReportDefinition& report, const RDGroupAreaPair& group) {
  const RDGroupOptions& options = group.GetGroupOptions();
  RDFieldDefinition* name = options.GetGroupNameField();
  RDFieldDefinition* formula = NamingFormulaOf(options);
  const QMOwnerArray<RDSection>& header = group.GetHeaderArea().GetSections();
  // The font is asked for only when there is a name and the header has a section, so the test
  // below also guards the use of header[0]. The empty size tells callers that there is no name to
  // fit.
  const LogicalFont* font = name && !header.IsEmpty() ? fontOfNewField(report, *name) : nullptr;
  if (!font) return {};
  Size size = sizeOfNewField(report, *name);
  if (formula) size.cx = std::max(size.cx, sizeOfNewField(report, *formula).cx);  // also a text for a date
  // Specified names may widen the object up to the width of the header, but never make it narrower
  // than usual. With a usual width of 2000, a widest name of 9000 and a header of 6000, the result
  // is 6000.
  size.cx = std::max(size.cx, std::min(widestNameOf(options, *font), header[0]->GetWidth()));
  return size;
}

// Adds a group inside all the present ones, as the first step of InsertGroupCommand. The name
// field is a separate step, because it needs the header of a group that already stands in the
// report.
class InsertInnermostGroup : public ReportCommand {
 public:
  InsertInnermostGroup(RDReportDocument& report, const Snapshot& options, bool repeatHeader,
                       bool keepTogether)
      : ReportCommand(report),
        options_(options),
        repeatHeader_(repeatHeader),
        keepTogether_(keepTogether),
        alerts_(report) {}

  bool CanUndo() const override { return true; }
  ErrorCode Do() override {
    RDReportDefinition& report = GetReportDefinition();
    std::unique_ptr<RDGroupOptions> options;
    // The order of the alerts must be kept while the new group is still absent, for that is the
    // state Undo returns to.
    if (auto e = alerts_.Do()) return e;
    if (auto e = readGroupOptions(report, options_, options)) return e;
    // Numbers start at 0, so the present count is the next free number: a report with groups 0 and
    // 1 gets group 2.
    auto group = std::make_unique<RDGroupAreaPair>(report.GetNumberOfGroups(), &report);
    group->SetGroupCondition(*options);
    group->repeatGroupHeader = repeatHeader_;
    group->keepGroupTogether = keepTogether_;
    report.InsertGroupAreaPair(std::move(group));
    return 0;
  }
  ErrorCode Undo() override {
    const RDReportDefinition& report = GetReportDefinition();
    // Takes the last group to be the inserted one, which holds as long as later changes have been
    // undone first.
    RDGroupAreaPair* innermost = report.GetGroupAreaPair(report.GetNumberOfGroups() - 1);
    if (auto e = innermost ? kept_.takeOut(*innermost) : QMSetError(error::notSupported)) return e;
    return alerts_.Undo();
  }
  // `alerts_` still knows the order from before the first Do.
  ErrorCode Redo() override { return kept_.putBack(GetReportDefinition()); }

 private:
  Snapshot options_;
  bool repeatHeader_, keepTogether_;
  // Holds the group between Undo and Redo, so that Redo puts back the same one instead of reading
  // the options again.
  KeptGroup kept_;
  AlertOrder alerts_;
};

}  // namespace

// ---- Insert

InsertGroupCommand::InsertGroupCommand(RDReportDocument& report, const NewGroup& group)
    : ReportCommand(report, textId::insertGroup),
      options_(newOptions(report, group.options)),
      repeatHeader_(group.repeatHeader),
      keepTogether_(group.keepTogether),
      insertNameField_(group.insertNameField),
      steps_(document) {}

ErrorCode InsertGroupCommand::Do() {
  if (auto e = steps_.run(
          std::make_unique<InsertInnermostGroup>(GetDocument(), options_, repeatHeader_, keepTogether_)))
    return e;
  // The name appears only if both the caller and the user's options for new objects ask for it.
  // Otherwise the group alone is a complete result.
  return insertNameField_ && GetNewObjectOptions().InsertGroupName ? insertNameField() : 0;
}

ErrorCode InsertGroupCommand::insertNameField() {
  RDReportDefinition& report = GetReportDefinition();
  // The group was inserted by the step before, so it is the one with the highest number.
  const RDGroupAreaPair& group = *report.GetGroupAreaPair(report.GetNumberOfGroups() - 1);
  const RDFieldDefinition* name = group.GetGroupOptions().GetGroupNameField();
  const LogicalFont* font = name ? fontOfNewField(report, *name) : nullptr;
  // The group is already in the report here, so the failure goes through the steps and not
  // straight to the caller.
  if (!font) return steps_.abandon(QMSetError(error::memoryFull));
  const Size size = sizeOfNewName(report, group);
  const RDSection& header = *group.GetHeaderArea().GetSections()[0];
  return steps_.run(std::make_unique<InsertFieldCommand>(GetDocument(), *name,
                                                         FieldInsertion{.section = header,
                                                                        .rect = {0, 0, size.cx, size.cy},
                                                                        .font = font->GetKey(),
                                                                        .onFirstGuideline = true}));
}

// ---- Delete

DeleteGroupCommand::DeleteGroupCommand(RDReportDocument& report, const RDGroupAreaPair& group)
    : ReportCommand(report, textId::deleteGroup),
      number_(group.GetIdentifier().groupNumber),
      sections_(document) {}

ErrorCode DeleteGroupCommand::Do() {
  RDGroupAreaPair* group = GetReportDefinition().GetGroupAreaPair(number_);
  if (!group) return QMSetError(error::notSupported);
  // Charts are kept first, while all sections of the group are still there.
  if (auto e = charts_.keep(GetReportDefinition())) return e;
  for (bool header : {false, true}) {  // From the last section to the first, so that undo finds their places.
    const QMOwnerArray<RDSection>& sections = group->GetArea(header).GetSections();
    // Each command removes the last section and the array shrinks with it, so the loop asks for
    // the size anew and ends when the area is empty.
    while (!sections.IsEmpty())
      if (auto e = sections_.run(
              std::make_unique<DeleteSectionCommand>(GetDocument(), *sections[sections.GetSize() - 1])))
        return e;
  }
  // The group goes last, once its areas are empty. If that fails, the deletion of the sections is
  // abandoned too.
  const ErrorCode failure = kept_.takeOut(*group);
  return failure ? sections_.abandon(failure) : 0;
}

ErrorCode DeleteGroupCommand::Undo() {
  document.GetRootDocument().ClearHistory();
  // The group has to be back before its sections, which need its areas to return to. The charts
  // follow when everything they may refer to stands again.
  if (auto e = kept_.putBack(GetReportDefinition())) return e;
  if (auto e = sections_.undo()) return e;
  return charts_.restore(GetReportDefinition());
}

// ---- Reorder

ReorderGroupCommand::ReorderGroupCommand(RDReportDocument& report, std::span<RDGroupAreaPair* const> order)
    : ReportCommand(report, textId::reorderGroup), alerts_(report), steps_(document) {
  // Holds the old numbers in their new order. If groups A, B and C are to become C, A, B, this is
  // 2, 0, 1.
  for (const RDGroupAreaPair* group : order) numbers_.push_back(group->GetIdentifier().groupNumber);
}

// Accepts the order only if it names every group exactly once: with three groups, 0, 0, 1 is
// refused, and so is 0, 1. Do and putBack use the numbers as indices without a test of their own
// and rely on this.
ErrorCode ReorderGroupCommand::Check() {
  std::vector<int32_t> all(GetReportDefinition().GetNumberOfGroups());
  std::iota(all.begin(), all.end(), 0);
  return std::ranges::is_permutation(numbers_, all) ? 0 : QMSetError(error::notSupported);
}

ErrorCode ReorderGroupCommand::Do() {
  if (auto e = charts_.keep(GetReportDefinition())) return e;
  if (auto e = alerts_.Do()) return e;
  // The pointers are collected before the reordering, while the numbers still match the positions.
  const std::vector<RDGroupAreaPair*> groups = allGroups(GetReportDefinition());
  std::vector<RDGroupAreaPair*> order;
  for (int32_t number : numbers_) order.push_back(groups[number]);
  GetReportDefinition().ReorderGroups(order);
  // From here on the groups stand in their new order, so a failure has to put them back before it
  // is reported.
  ErrorCode failure = cutDrawings();
  if (!failure) failure = runToWidenBases(steps_, GetDocument());
  return failure ? recoverFrom(failure, document, [&] { return putBack(); }) : 0;
}

// A line or a box from one group's header to that of another may now end above its beginning. It then ends in
// the section where it begins.
ErrorCode ReorderGroupCommand::cutDrawings() {
  // Goes over a copy of each list of spanning objects, since giving a drawing another end can
  // change that list. A drawing that begins in section 4 but is listed as spanning section 2 runs
  // upwards, and is made to end in section 4.
  for (const RDSection* section : GetReportDefinition().GetSections())
    for (const RDDrawingObject* drawing : std::vector(section->GetSpanningObjects()))
      if (GetSectionIndex(drawing->GetSection()) > GetSectionIndex(section))
        if (auto e = steps_.run(
                std::make_unique<DrawingEndCommand>(GetDocument(), *drawing, *drawing->GetSection())))
          return e;
  return 0;
}

ErrorCode ReorderGroupCommand::Undo() {
  // The drawings and widened bases were changed under the new order, so they are undone before the
  // groups move.
  if (auto e = steps_.undo()) return e;
  return putBack();
}

ErrorCode ReorderGroupCommand::putBack() {
  const std::vector<RDGroupAreaPair*> groups = allGroups(GetReportDefinition());
  std::vector<RDGroupAreaPair*> order(groups.size());
  // Reverses the permutation. With numbers 2, 0, 1 the groups now stand as C, A, B; C goes to
  // place 2, A to 0 and B to 1, which gives A, B, C again.
  for (size_t i = 0; i < groups.size(); ++i) order[numbers_[i]] = groups[i];
  GetReportDefinition().ReorderGroups(order);
  if (auto e = charts_.restore(GetReportDefinition())) return e;
  return alerts_.Undo();
}

// ---- Change

ChangeGroupCommand::ChangeGroupCommand(RDReportDocument& report, const RDGroupAreaPair& group,
                                       const Change& change)
    : ValueCommand(GroupSettings{newOptions(report, change.options), change.repeatHeader, change.keepTogether,
                                 change.indent},
                   report, textId::changeGroup),
      number_(group.GetIdentifier().groupNumber),
      alerts_(report),
      names_(document) {}

// A name of another type takes other formats, wherever it is shown. A group whose table has gone has no name
// until it gets another field.
ErrorCode ChangeGroupCommand::Do() {
  RDReportDefinition& report = GetReportDefinition();
  const RDGroupAreaPair* group = report.GetGroupAreaPair(number_);
  if (!group) return QMSetError(error::notSupported);
  if (auto e = charts_.keep(report)) return e;
  if (auto e = alerts_.Do()) return e;
  // Measured before the change, because fitNames recognises untouched names by this width.
  const int32_t width = sizeOfNewName(report, *group).cx;  // 0 if the group has no name
  const RDFieldDefinition* name = group->GetGroupOptions().GetGroupNameField();
  const auto change = [&] {
    return ValueCommand::Do();
  };
  // The change runs inside followers_, which can thus look at the report before and after it. A
  // group without a name has no field to follow, so there the arrival of one is watched for.
  if (auto e = name ? followers_.keepDuring(*name, change) : followers_.keepDuringArrival(report, change))
    return e;
  const ErrorCode failure = width ? fitNames(width) : 0;
  return failure ? recoverFrom(failure, document, [&] { return putBack(); }) : 0;
}

// Names that are still as wide as when the group was new get the room that its new names need. Those in
// another font get no narrower, for nobody knows what they need.
ErrorCode ChangeGroupCommand::fitNames(int32_t formerWidth) {
  RDReportDefinition& report = GetReportDefinition();
  const RDGroupAreaPair& group = *report.GetGroupAreaPair(number_);
  const int32_t width = sizeOfNewName(report, group).cx;
  // Nothing is moved if the group has no name now, or if the new name needs just the former width.
  if (!width || width == formerWidth) return 0;
  const RDFieldDefinition* name = group.GetGroupOptions().GetGroupNameField();
  const LogicalFont* usual = fontOfNewField(report, *name);
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects()) {
      // An object of any other width is taken to have been sized by hand and is left alone, even
      // if it shows the name.
      if (!object->IsFieldObject() || object->GetWidth() != formerWidth ||
          object->GetFieldDefinition() != name || (width < formerWidth && object->GetFont() != usual))
        continue;
      Rect rect = object->GetContentRect();
      // Growth stops at the room on the right but never falls below the former width. From 2000 to
      // a needed 3000, room for 2600 gives 2600, and room for 1500 leaves 2000. A needed width of
      // 1200 is simply taken.
      rect.right =
          rect.left +
          std::min(width, std::max(formerWidth, RoomBeside(*object).right - object->GetFullRect().left));
      if (auto e = names_.run(
              std::make_unique<MoveResizeCommand>(GetDocument(), *object, MoveResizeRequest{.rect = rect})))
        return e;
    }
  return 0;
}

ErrorCode ChangeGroupCommand::Undo() {
  // The names were resized last, so they get their old size back first.
  if (auto e = names_.undo()) return e;
  return putBack();
}

ErrorCode ChangeGroupCommand::putBack() {
  // The settings go back first, then what followed them. The alerts come last, since their old
  // order belongs to the group as it was.
  if (auto e = ValueCommand::Undo()) return e;
  if (auto e = followers_.restore(GetReportDefinition())) return e;
  if (auto e = charts_.restore(GetReportDefinition())) return e;
  return alerts_.Undo();
}

// Reads the settings in the same form in which set takes them, with the options as a snapshot and
// not as a pointer into the group.
ErrorCode ChangeGroupCommand::get(GroupSettings& settings) const {
  const RDGroupAreaPair* group = GetReportDefinition().GetGroupAreaPair(number_);
  if (!group) return QMSetError(error::notSupported);
  settings.repeatHeader = group->repeatGroupHeader;
  settings.keepTogether = group->keepGroupTogether;
  settings.indent = group->groupIndent;
  return keepGroupOptions(GetReportDefinition(), group->GetGroupOptions(), settings.options);
}

ErrorCode ChangeGroupCommand::set(const GroupSettings& settings) {
  RDReportDefinition& report = GetReportDefinition();
  RDGroupAreaPair* group = report.GetGroupAreaPair(number_);
  std::unique_ptr<RDGroupOptions> options;
  if (!group) return QMSetError(error::notSupported);
  // The options are read in full before the group is touched, so a failure here leaves all its
  // settings as they were.
  if (auto e = readGroupOptions(report, settings.options, options)) return e;
  group->SetGroupCondition(*options);
  BindRepeatedGroups(report);
  group->repeatGroupHeader = settings.repeatHeader;
  group->keepGroupTogether = settings.keepTogether;
  group->groupIndent = settings.indent;
  // Sent after the last setting is in place, so that listeners do not see a group that is half
  // changed.
  report.Changed(ChangeGroups);
  return 0;
}

}  // namespace vr
