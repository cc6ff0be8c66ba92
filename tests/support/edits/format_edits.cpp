/*
 * Makes random commands that change how objects look or that insert new fields. Most rows go
 * through forObject, which picks one object and hands it to a maker; changeSeveral and
 * formatObjects gather their own sets. formatObjects works as the Format Editor does: it takes a
 * sample, changes a copy and turns the difference into commands. The makers return their commands
 * without running them, and null where no fitting object is found.
 */
#include "designer/format/format_sample.h"
#include "designer/format/objects/drawing_format.h"
#include "designer/format/objects/subreport_sheet.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/insert_new_field.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/formats/several_objects.h"
#include "report/commands/formats/stacking_order.h"
#include "report/definition/format_styles.h"
#include "report/objects/object_format.h"
#include "support/edits/edits.h"
#include "text_ids.h"

namespace vr {
namespace {

using FormatCommand = std::unique_ptr<QMCommand>;

// The mask says which of the other members count, so these are filled in regardless. With the mask
// for italic and underline, effects of 0 ask for both to be turned off; a mask of 0 asks for
// nothing. Sizes run from 80 to 800 in steps of 20.
FontCharFormat anyFont(Choices& choices) {
  static constexpr uint32_t kMasks[] = {0, CFM_SIZE, CFM_BOLD, CFM_ITALIC | CFM_UNDERLINE, CFM_FACE};
  return {.mask = choices.from(kMasks),
          .faceName = choices.oneIn(2) ? "Courier New" : "Arial",
          .size = uint32_t(choices.between(4, 40) * 20),
          .effects = choices.oneIn(2) ? CFE_ITALIC | CFE_UNDERLINE : 0,
          .weight = choices.oneIn(2) ? kBoldFontWeight : kNormalFontWeight};
}

VRAlignment anyAlignment(Choices& choices) {
  // between includes both ends, and the cast needs the alignments from the first to the last to be
  // consecutive numbers.
  return VRAlignment(choices.between(vrDefaultAlign, vrJustified));
}

// Mostly one of the class that the command is for.
template <auto make, class Suited = RDReportObject>
FormatCommand forObject(EditedReport& report, Choices& choices) {
  std::vector<RDReportObject*> objects = report.objectsAndCells();
  // In seven of eight cases only objects of the suited class stay. In the eighth, all stay, so a
  // maker can be given an object of another class and must not rely on the template argument. With
  // the default class nothing is dropped.
  if (!choices.oneIn(8)) std::erase_if(objects, [](auto* one) { return !dynamic_cast<Suited*>(one); });
  // The list is empty if the report has no suited object, and from must not be called with it
  // then.
  return objects.empty() ? nullptr : make(report, choices, *choices.from(objects));
}

FormatCommand changeFont(EditedReport& report, Choices& choices, const RDReportObject& object) {
  std::optional<Color> colour;
  // Half of the commands carry no colour, which is different from asking for black.
  if (choices.oneIn(2)) colour = Color(choices.between(0, 0xFFFFFF));
  return std::make_unique<ChangeFontCommand>(report.document(), object, anyFont(choices), colour);
}

FormatCommand alignText(EditedReport& report, Choices& choices, const RDReportObject& object) {
  return std::make_unique<ChangeTextFormatCommand>(report.document(), object, anyAlignment(choices));
}

FormatCommand changeObjectFormat(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // A copy is changed here, and the object keeps its format until the command runs.
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().horAlignment = anyAlignment(choices);
  format.edit().canGrow = choices.oneIn(2);
  // One time in three the formulas go as well, so undo has to bring back more than plain values.
  if (choices.oneIn(3)) format.RemoveFormulas();
  return std::make_unique<ChangeObjectFormatCommand>(report.document(), object, format);
}

FormatCommand changeBorder(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // The first star reaches the adornment, the second its values, which are copied. The width below
  // runs from 20 to 160.
  BorderValues border = **object.GetAdornment();
  border.SetLineStyles(choices.oneIn(2) ? vrLSSingleLine : vrLSNoLine);
  border.dropShadow = choices.oneIn(2);
  border.lineWidth = choices.between(1, 8) * 20;
  return std::make_unique<ChangeAdornmentCommand>(report.document(), object, border);
}

FormatCommand highlight(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // Zero to two rules; zero hands over an empty list.
  std::vector<HighlightRule> rules(size_t(choices.between(0, 2)));
  for (HighlightRule& rule : rules)
    rule = {.comparison = HighlightComparison::Greater,
            .value1 = choices.oneIn(5) ? "no number" : "100",
            .border = choices.between(0, 8),
            .backColour = Color(0x00FFFF)};
  return std::make_unique<HighlightingCommand>(report.document(), object, rules);
}

FormatCommand cropPicture(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // The first and third side are cropped alike. The first scale runs from 0 to 3000 in steps of
  // 100, while the other stays at 1500, so the proportions mostly change.
  const int32_t side = choices.between(0, 200);
  return std::make_unique<ChangePictureFormatCommand>(
      report.document(), object, PictureScale{{side, 0, side, 100}, choices.between(0, 30) * 100, 1500});
}

FormatCommand changeOrder(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // The last entry is not a way of ordering. It lets the command meet an id that it does not
  // expect.
  static constexpr int32_t kWays[] = {textId::bringForward, textId::bringToFront, textId::sendBackward,
                                      textId::sendToBack, textId::insertField};
  return std::make_unique<StackingOrderCommand>(report.document(), object, choices.from(kWays));
}

FormatCommand changeSeveral(EditedReport& report, Choices& choices) {
  std::vector<RDReportObject*> all = report.objectsAndCells();
  // Drops about a third of the objects, whatever they are. The rest may be of mixed classes or
  // none at all, and the commands below get the list as it is.
  std::erase_if(all, [&](auto*) { return choices.oneIn(3); });
  switch (choices.between(0, 4)) {
    case 0: return std::make_unique<AlignObjectsCommand>(report.document(), all, anyAlignment(choices));
    case 1: return std::make_unique<ChangeObjectsFontNameCommand>(report.document(), all, "Courier New");
    case 2:
      return std::make_unique<ChangeObjectsFontSizeCommand>(report.document(), all, choices.between(4, 40));
    case 3:
      return std::make_unique<ChangeObjectsFontStyleCommand>(
          report.document(), all, VRChangeFontStyle(choices.between(vrCFSBold, vrCFSUnderline)),
          choices.oneIn(2));
    default: return std::make_unique<ChangeObjectsFontCommand>(report.document(), all, anyFont(choices));
  }
}

// ---- The Format Editor, as somebody leaves it

void changeSample(FormatSample& sample, const RDReportObject& other, Choices& choices) {
  // Each change happens one time in three. A change draws its own values only when it happens, so
  // adding or moving one alters what a seed does from there on.
  const auto maybe = [&](auto change) {
    if (choices.oneIn(3)) change();
  };
  RDReportObjectFormatInstance& object = sample.object.edit();
  maybe([&] { object.shown = !object.shown; });
  maybe([&] { object.rotation = choices.oneIn(2) ? 90 : 0; });
  maybe([&] { object.canGrow = !object.canGrow; });
  maybe([&] { object.horAlignment = anyAlignment(choices); });
  // The formula comes from another object of the same report, so that it is a real one and not
  // made up here.
  maybe([&] { sample.object.CopyFormula(ObjectAttribute::Suppress, *other.GetObjectFormat()); });
  maybe([&] { sample.border.edit().SetLineStyles(choices.oneIn(2) ? vrLSSingleLine : vrLSNoLine); });
  maybe([&] { sample.border.edit().backColour = Color(0xFFFF); });
  maybe([&] { sample.fontColour.SetColour(Color(choices.between(0, 0xFFFFFF))); });
  maybe([&] {
    // Not every object has a font, and the sample then keeps its own.
    if (LogicalFont* font = other.GetFont()) sample.fontColour.SetFont(font);
  });
  maybe([&] { sample.paragraph.leftIndent = choices.between(0, 10) * 50; });
  maybe([&] { sample.paragraph.lineSpacing = 2 * ParagraphFormat::kSingleSpacing; });
  maybe([&] { sample.characterSpacing = choices.between(0, 5) * 20; });
  maybe([&] { sample.suppressIfDuplicated = !sample.suppressIfDuplicated; });
  maybe([&] { sample.maxNumberOfLines = uint16_t(choices.between(0, 3)); });
  // Samples without a field end here. What concerns all objects must therefore stand above this
  // line.
  if (!sample.field) return;
  maybe([&] { sample.field->number.edit().SetDecimalPlaces(uint16_t(choices.between(0, 4))); });
  maybe([&] { sample.field->boolean.edit().outputType = vrYesOrNo; });
}

FormatCommand formatObjects(EditedReport& report, Choices& choices) {
  std::vector<RDReportObject*> objects = report.objectsAndCells();
  // Taken before objects are dropped, so that the one who lends its formula and font can be any
  // object, even a drawing. It cannot be empty once objects is known not to be.
  const std::vector<RDReportObject*> all = objects;
  const bool one = choices.oneIn(3);
  // Drawings go, as they have their own maker in formatDrawing. Of the others about half stay.
  std::erase_if(objects, [&](auto* object) { return object->IsDrawingObject() || choices.oneIn(2); });
  if (objects.empty()) return nullptr;
  // The braces copy the chosen pointer before the vector that holds it is overwritten.
  if (one) objects = {choices.from(objects)};
  // The sample comes from the first object alone. The loop below hands before and now to each
  // object, so that what was changed can be told from what merely differs between the objects.
  const FormatSample before = MakeObjectSample(*objects.front());
  FormatSample now = before;
  changeSample(now, *choices.from(all), choices);
  FormatCommands commands;
  for (const RDReportObject* object : objects) AddAllChanges(*object, before, now, commands);
  return MakeFormatCommand(report.document(), std::move(commands));
}

FormatCommand formatDrawing(EditedReport& report, Choices& choices, const RDReportObject& object) {
  // forObject lets an unsuited object through now and then, so the class is tested again here.
  // formatSubreport does the same.
  const auto* drawing = dynamic_cast<const RDDrawingObject*>(&object);
  if (!drawing) return nullptr;
  const DrawingFormat before = GetDrawingFormat(*drawing);
  DrawingFormat now = before;
  // Both ends are included, so the line styles from none to dotted must be consecutive numbers.
  // The corner below is 0, 100 or 200 wide and 100 high.
  now.lineStyle = VRLineStyle(choices.between(vrLSNoLine, vrLSDotLine));
  now.lineWidth = choices.between(0, 7) * 10;
  now.extendToBottomOfSection = choices.oneIn(4);
  now.suppressed = choices.oneIn(4);
  now.fillColour = Color(choices.between(0, 0xFFFFFF));
  now.corner = {choices.between(0, 2) * 100, 100};
  return std::make_unique<FormatDrawingCommand>(report.document(), *drawing, before, now);
}

FormatCommand formatSubreport(EditedReport&, Choices& choices, const RDReportObject& object) {
  const auto* subreport = dynamic_cast<const RDSubreportObject*>(&object);
  if (!subreport) return nullptr;
  SubreportSettings settings(*subreport);
  settings.onDemand = choices.oneIn(2);
  settings.importsOnlyOnRequest = choices.oneIn(2);
  // The settings make the command from the subreport itself, which is why the report is not needed
  // here.
  return settings.MakeCommand(*subreport);
}

// Wraps a plain function in a command, so that taking a style goes through SubmitCommand like the
// other edits.
class TakeStyle : public ReportCommand {
 public:
  TakeStyle(RDReportDocument& report, int32_t style) : ReportCommand(report), style_(style) {}
  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override {
    ChangeReportFormatStyle(GetReportDefinition(), style_);
    // Zero means no error; Session would count any other value as a refusal.
    return 0;
  }

 private:
  int32_t style_;
};

FormatCommand takeStyle(EditedReport& report, Choices& choices) {
  if (!choices.oneIn(10)) return nullptr;  // It ends the history.
  // With both ends included, the last style is the count less one: five styles would give 0 to 4.
  return std::make_unique<TakeStyle>(report.document(), choices.between(0, kFormatStyleCount - 1));
}

// The section and the rectangle are drawn apart from each other, so the rectangle need not fit
// into the section.
FieldInsertion anyInsertion(EditedReport& report, Choices& choices) {
  return {.section = report.anySection(choices),
          .rect = report.anyRect(choices),
          .font = report.font()->GetKey(),
          .withHeading = choices.oneIn(2),
          .onFirstGuideline = choices.oneIn(2)};
}

FormatCommand insertField(EditedReport& report, Choices& choices) {
  static constexpr const char* kColumns[] = {"Orders.Id", "Orders.Amount", "Customers.Name", "Orders.Date",
                                             "Orders.Photo"};
  return std::make_unique<InsertFieldCommand>(report.document(), report.field(choices.from(kColumns)),
                                              anyInsertion(report, choices));
}

std::string anyNewName(Choices& choices) {
  // Net is also in the pool of anyName, so it may be taken. The other names run from New1 to New9,
  // few enough to come up again within one run.
  return choices.oneIn(5) ? "Net" : "New" + std::to_string(choices.between(1, 9));
}

FormatCommand insertUnboundField(EditedReport& report, Choices& choices) {
  static constexpr FieldType kTypes[] = {FieldType::Number,  FieldType::Currency, FieldType::Boolean,
                                         FieldType::Date,    FieldType::Time,     FieldType::String,
                                         FieldType::DateTime};
  return std::make_unique<InsertFieldByNameCommand>(report.document(), textId::insertField,
                                                    anyNewName(choices), choices.from(kTypes),
                                                    anyInsertion(report, choices));
}

FormatCommand insertRunningTotal(EditedReport& report, Choices& choices) {
  // One condition serves both for adding and for resetting. setRunningTotal covers the other
  // kinds.
  const auto always = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition);
  return std::make_unique<InsertRunningTotalFieldCommand>(
      report.document(), anyNewName(choices),
      RunningTotalRequest{{&report.field("Orders.Amount")}, *always, *always}, anyInsertion(report, choices));
}

// A second template argument names the class that forObject prefers. Rows without one take any
// object, cells of grids included.
constexpr EditRow kRows[] = {
    {"insert a field", insertField},
    {"insert an unbound field", insertUnboundField},
    {"insert a new running total", insertRunningTotal},
    {"change a font", forObject<changeFont>},
    {"align a text", forObject<alignText, RDTextObject>},
    {"change an object's format", forObject<changeObjectFormat>},
    {"change a border", forObject<changeBorder>},
    {"highlight", forObject<highlight, RDFieldObject>},
    {"crop a picture", forObject<cropPicture, RDGraphicObject>},
    {"change the drawing order", forObject<changeOrder>},
    {"change several objects", changeSeveral},
    {"format objects", formatObjects},
    {"format a line or a box", forObject<formatDrawing, RDDrawingObject>},
    {"format a subreport", forObject<formatSubreport, RDSubreportObject>},
    {"take a style", takeStyle},
};

}  // namespace

std::span<const EditRow> formatEdits() {
  return kRows;
}

}  // namespace vr
