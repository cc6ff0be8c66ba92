/*
 * Builds randomly drawn commands that clear, move, resize, paste and insert objects, and that
 * change the height, options or arrangement of sections. Sections and objects are picked from the
 * report as it stands, and positions are drawn at random. A builder that needs an object returns
 * null when there is none, while those that work on a list may return a command with nothing in
 * it. Where a section places its objects freely, clearing, moving and changing the height leave
 * guidelines out of account, which one shared test decides.
 */
#include "report/commands/fields/report_settings.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/commands/objects/insert_text.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_layout.h"
#include "report/commands/sections/section_options_command.h"
#include "support/edits/edits.h"

namespace vr {
namespace {

using Command = std::unique_ptr<QMCommand>;

// Asks for the section's own effective options through GetSectionOptions, not for the design
// options that changeOptions copies.
bool placesFreely(const RDSection& section) {
  return section.GetSectionOptions()->freeFormPlacement;
}

Command clearOne(EditedReport& report, Choices& choices) {
  const RDReportObject* object = report.anyObject(choices);
  if (!object) return nullptr;
  // The layout follows only if the object hangs on a guideline and its section arranges by
  // guidelines. One of the two is not enough.
  const bool follows = object->FindGuidelineConnection() && !placesFreely(*object->GetSection());
  return std::make_unique<ClearObjectCommand>(
      report.document(), *object,
      follows ? ClearObjectCommand::Layout::Follows : ClearObjectCommand::Layout::Stays);
}

Command clearSeveral(EditedReport& report, Choices& choices) {
  std::vector<RDReportObject*> some = report.objectsAndCells();
  // Keeps about one object in four. The list may end up empty, and the command is then made with
  // nothing to clear.
  std::erase_if(some, [&](auto*) { return !choices.oneIn(4); });
  return std::make_unique<ClearObjectsCommand>(report.document(), some);
}

// A new rectangle, or the old one elsewhere.
MoveResizeRequest anyRequest(EditedReport& report, Choices& choices, const RDReportObject& object) {
  const Rect content = object.GetContentRect();
  MoveResizeRequest request{.rect = report.anyRect(choices), .attach = !choices.oneIn(5)};
  // Keeps the size and takes only the corner from the draw. Content at (100, 50) with a drawn
  // corner of (300, 80) is moved by (200, 30).
  if (choices.oneIn(2)) request.rect = content.moved(request.rect.topLeft() - content.topLeft());
  // Must come after the rectangle is final, because the end is drawn from its top left corner.
  // Other objects have no second end, and the request then keeps its defaults.
  if (object.IsDrawingObject() && choices.oneIn(2))
    std::tie(request.endSection, request.end) =
        report.anyEnd(choices, *object.GetSection(), request.rect.topLeft());
  // The baselines matter only where the section is arranged, so they are filled in together with
  // that flag. The new one lies within 50 of the old, for example 150 to 250 for an old one of
  // 200.
  if (object.FindGuidelineConnection() && !placesFreely(*object.GetSection())) {
    request.arrange = true;
    request.oldBaseline = object.GetBaselineOrHeight();
    request.newBaseline = request.oldBaseline + choices.between(-50, 50);
    // Left unset half of the time, so the command also meets requests without an outer height.
    if (choices.oneIn(2)) request.oldOuterHeight = object.GetFullRect().height();
  }
  return request;
}

GuidedMoveRequest anyMove(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // Drawn once and held, because the request, its arrange flag and the end of a line or box must
  // all refer to the same target section.
  const RDSection& section = report.anySection(choices);
  GuidedMoveRequest request{.section = section,
                            .position = report.anyPoint(choices),
                            .arrangeOldSection = !placesFreely(*object.GetSection()),
                            .arrangeNewSection = !placesFreely(section)};
  // The end is drawn from the target section and the new position, not from where the object
  // stands now.
  if (object.IsDrawingObject() && choices.oneIn(2))
    std::tie(request.endSection, request.end) = report.anyEnd(choices, section, request.position);
  return request;
}

// The second parameter is the function that draws the request, and its result must suit the
// command's constructor. Each instance has the plain signature of the other builders and so fits
// in the table.
template <class Move, auto anyArguments>
Command moveOne(EditedReport& report, Choices& choices) {
  const RDReportObject* object = report.anyObject(choices);
  if (!object) return nullptr;
  return std::make_unique<Move>(report.document(), *object, anyArguments(report, choices, *object));
}

// As a gesture does that drags several objects.
Command moveSeveral(EditedReport& report, Choices& choices) {
  auto group = std::make_unique<ChangeObjectsCommand>(report.document(), ChangeObjectsCommand::Change::Move);
  // The count is 0 in a report without objects, which keeps the loop from dereferencing a null
  // object. The group is then returned empty. One object can be drawn more than once and so be
  // moved twice in a group.
  for (int32_t left = report.objectsAndCells().empty() ? 0 : choices.between(1, 5); left > 0; --left) {
    RDReportObject& object = *report.anyObject(choices);
    // Mixes both kinds of move in one group: a rectangle within the object's section, or a
    // position in a section that may be another one.
    if (choices.oneIn(2))
      group->Add(std::make_unique<MoveOneObjectCommand>(report.document(), object,
                                                        anyRequest(report, choices, object)));
    else
      group->Add(std::make_unique<MoveOneGuidedObjectCommand>(report.document(), object,
                                                              anyMove(report, choices, object)));
  }
  return group;
}

Command paste(EditedReport& report, Choices& choices) {
  RDReportObject* object = report.anyObject(choices);
  auto data = std::make_shared<COleDataSource>();
  // With no object, or one that cannot be copied, the data source stays empty and the command has
  // nothing to paste.
  if (object && object->CanCopy()) must(object->CopyToDataSource(*data, {}));
  return std::make_unique<InsertObjectsCommand>(report.document(), std::move(data),
                                                report.anySection(choices), report.anyRect(choices));
}

Command insertPicture(EditedReport& report, Choices& choices) {
  OwnedOleItem item(new RDOleItem(report.document()));
  // An item that cannot take the picture is dropped before a command exists.
  if (!item->CreateStaticFromDib(Design::picture())) return nullptr;
  return std::make_unique<InsertObjectFromDataCommand>(report.document(), std::move(item),
                                                       report.anySection(choices), report.anyRect(choices));
}

template <class Insert>
Command insertDrawing(EditedReport& report, Choices& choices) {
  const RDSection& section = report.anySection(choices);
  const Rect rect = report.anyRect(choices);
  // Each of these three draws uses the one before it: the end depends on the section and on the
  // rectangle's corner. The end comes with a section of its own, so a line or box may reach into
  // another section.
  const auto [end, point] = report.anyEnd(choices, section, rect.topLeft());
  return std::make_unique<Insert>(report.document(), section, rect, DrawingEndRequest{*end, point});
}

Command insertText(EditedReport& report, Choices& choices) {
  return std::make_unique<InsertTextObjectCommand>(report.document(), report.anySection(choices),
                                                   report.anyRect(choices), choices.oneIn(3) ? "" : "Σύνολο");
}

Command insertHeading(EditedReport& report, Choices& choices) {
  return std::make_unique<InsertTextObjectCommand>(report.document(), report.anySection(choices),
                                                   report.anyRect(choices), "Amount", vrRightAlign);
}

// As the editor of another text hands its contents over.
Command insertEditedText(EditedReport& report, Choices& choices) {
  if (!choices.oneIn(10)) return nullptr;  // It ends the history.
  // The text is complete before the command gets it, and it is not yet part of the report.
  Ref<RDRichTextDocument> text;
  must(RDRichTextDocument::Create(text));
  must(text->Insert("Σύνολο"));
  return std::make_unique<InsertTextObjectFromDataCommand>(
      report.document(), text, report.anySection(choices), report.anyRect(choices));
}

Command insertSubreport(EditedReport& report, Choices& choices) {
  if (!choices.oneIn(10)) return nullptr;  // It ends the history.
  // The subreport is added to the document and finished here, before the command that places it is
  // made. It is therefore there even if the command is never run.
  RDReportDefinition& subreport = addSubreport(report.document());
  must(subreport.FinishLoading());
  return std::make_unique<InsertSubreportCommand>(
      report.document(), report.anySection(choices), report.anyRect(choices), *subreport.GetDocument(),
      report.font()->GetKey(),
      choices.oneIn(2) ? InsertSubreportCommand::Shown::OnDemand : InsertSubreportCommand::Shown::InPlace);
}

Command changeHeight(EditedReport& report, Choices& choices) {
  const RDSection& section = report.anySection(choices);
  const auto guidelines = placesFreely(section) ? SectionHeightCommand::Guidelines::Stay
                                                : SectionHeightCommand::Guidelines::Adjust;
  // The height is drawn from 0 to 3000 without looking at the objects in the section, so it may be
  // too small for them.
  return std::make_unique<SectionHeightCommand>(report.document(), section, choices.between(0, 3000),
                                                guidelines);
}

Command changeOptions(EditedReport& report, Choices& choices) {
  RDSection& section = report.anySection(choices);
  const auto level =
      choices.oneIn(2) ? SectionOptionsCommand::Level::Area : SectionOptionsCommand::Level::Section;
  RDSectionOptions options;
  // Starts from the options of the level that is to change, so whatever is not set below stays as
  // it was. Copying from the other level would carry its values over.
  options.Assign(level == SectionOptionsCommand::Level::Area ? section.GetArea()->GetOptions()
                                                             : section.GetDesignOptions());
  // Refers to the values inside options, so the assignments below reach the command through
  // options.
  RDSectionOptionsInstance& values = options.edit();
  values.suppress = choices.oneIn(2);
  // Always false at section level, where the draw is skipped as well.
  values.hideForDrillDown = level == SectionOptionsCommand::Level::Area && choices.oneIn(2);
  values.freeFormPlacement = choices.oneIn(2);
  return std::make_unique<SectionOptionsCommand>(report.document(), section, options, level);
}

// Unlike the moves, this does not leave out sections that place their objects freely.
Command arrange(EditedReport& report, Choices& choices) {
  return std::make_unique<ObjectsStateCommand>(report.document(), report.anySection(choices));
}

constexpr EditRow kRows[] = {
    {"clear an object", clearOne},
    {"clear objects", clearSeveral},
    {"move or resize", moveOne<MoveResizeCommand, anyRequest>},
    {"move to a section", moveOne<MoveResizeGuidedCommand, anyMove>},
    {"move several", moveSeveral},
    {"paste", paste},
    {"insert a picture", insertPicture},
    {"insert a line", insertDrawing<InsertLineCommand>},
    {"insert a box", insertDrawing<InsertBoxCommand>},
    {"insert a text", insertText},
    {"insert a heading", insertHeading},
    {"insert an edited text", insertEditedText},
    {"insert a subreport", insertSubreport},
    {"change a section's height", changeHeight},
    {"change options", changeOptions},
    {"arrange a section", arrange},
};

}  // namespace

std::span<const EditRow> placingEdits() {
  return kRows;
}

}  // namespace vr
