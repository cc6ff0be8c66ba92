/*
 * Turns the controls of imported sections into report objects. Import finds the maker for a
 * control's type, gathers the common properties in a Control and passes both the new object and
 * the Control to place, which sets the look and inserts the object. Makers may change the Control
 * on the way, and one that answers null leaves the control out. Totals of members with others
 * below them need their group, so NoteGroup has to be called before such a control is imported.
 */
#include "designer/database/import/imported_controls.h"

#include "designer/database/import/companion_file.h"
#include "framework/draw/font_manager.h"
#include "framework/files/temp_file.h"
#include "framework/options/designer_options.h"
#include "platform/window/wait_cursor.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/formats/new_field_object.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/summary_kinds.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/ole_object.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// What the host's numbers stand for, from 0 on: here, and in the next two tables.
constexpr VRAlignment kImportedAlignments[] = {vrLeftAlign, vrRightAlign, vrHorCenterAlign};
// The last two numbers share the kinds of earlier ones: 4 becomes a dashed line like 2, and 5 a
// dotted one like 3.
constexpr VRLineStyle kImportedLines[] = {vrLSNoLine,  vrLSSingleLine, vrLSDashLine,
                                          vrLSDotLine, vrLSDashLine,   vrLSDotLine};
// The elements are optional so that a number outside 0 to 7 can give an empty one instead of a
// wrong function.
constexpr std::optional<VRSummaryType> kImportedFunctions[] = {vrSTSum,
                                                               vrSTAverage,
                                                               vrSTMinimum,
                                                               vrSTMaximum,
                                                               vrSTCount,
                                                               vrSTDistinctCount,
                                                               vrSTSampleStandardDeviation,
                                                               vrSTSampleVariance};
constexpr int32_t kImportedLineWidth = 20;  // twips

// What the number stands for, or the other value when the host has a newer one.
template <class Value, size_t size>
Value importedValue(const Value (&values)[size], int32_t number, Value otherwise) {
  return number >= 0 && size_t(number) < size ? values[number] : otherwise;
}

// A negative colour is none, or one of the system's.
Color importedColour(const DsrBlock& control, std::string_view key, Color otherwise) {
  // A missing key gives -1 and so counts as no colour. Of the others the lowest three bytes are
  // kept: 0x0100C0FF becomes 0x00C0FF.
  const int32_t colour = control.Number(key, -1);
  return colour < 0 ? otherwise : Color(colour & 0xFFFFFF);
}

int32_t importedLength(const DsrBlock& control, std::string_view key) {
  return limitedLength(control.Number(key));
}

}  // namespace

// The properties of one control while its object is made. It refers to the block and the place
// without owning them, so it must not outlive the call of Import. What a maker changes here, place
// applies afterwards.
struct DataReportControls::Control {
  Control(const DsrBlock& control, const DataReportPlace& place)
      : values(control), to(place), name(control.Text("Name")) {
    const Point corner{importedLength(values, "Object.Left"), importedLength(values, "Object.Top")};
    // A negative width or height counts as 0, so the right and bottom edges never lie before the
    // left and top ones: Left 100 with Width -50 gives 100 to 100.
    rect = {corner.x, corner.y, corner.x + std::max(importedLength(values, "Object.Width"), 0),
            corner.y + std::max(importedLength(values, "Object.Height"), 0)};
  }

  LogicalFont* font() const {
    // Sizes are points. A fraction is dropped.
    constexpr double kUsualSize = 8.5, kLargestSize = 1638;
    // Stands in for a missing Font block, so that each property below falls back to its default.
    static const DsrBlock kNone;
    const DsrBlock* block = values.Find("Font");
    const DsrBlock& given = block ? *block : kNone;
    double size = given.Real("Size", kUsualSize);
    // Written with a negation so that a size read as "nan" is replaced too; it would pass a test
    // for being too small or too large. Sizes of 0.5 or 2000 also become 8.5, which ends as 8
    // points.
    if (!(size >= 1 && size <= kLargestSize)) size = kUsualSize;
    FontManager& fonts = *to.section.GetReportDefinition()->GetFontManager();
    LogicalFont* font = fonts.GetFont({.face = given.Text("Name", "Arial"),
                                       .charSet = uint8_t(given.Number("Charset")),
                                       .size = int32_t(size) * kTwipsPerPoint,
                                       .italic = given.Flag("Italic"),
                                       .underline = given.Flag("Underline"),
                                       .strikeout = given.Flag("Strikethrough"),
                                       .weight = uint16_t(given.Number("Weight", kNormalFontWeight))});
    // Without a matching font the object gets the one for new fields, so the answer can be null
    // only if that one is.
    return font ? font : GetNewObjectFont(fonts, NewObjectFontSlot::Field);
  }
  Color textColour() const { return importedColour(values, "ForeColor", {}); }
  VRAlignment alignment() const {
    return importedValue(kImportedAlignments, values.Number("Alignment"), vrLeftAlign);
  }

  // Lines and shapes without a border are there for the designer only.
  void showDrawing() {
    // A drawing without this property has a single line, whereas the default of `lines` below
    // takes it for 0, no line.
    lines = importedValue(kImportedLines, values.Number("Object.BorderStyle", 1), vrLSSingleLine);
    if (lines != vrLSNoLine) return;
    // The pen keeps a real line style. Hiding is left to isHidden, which place turns into the
    // object's format.
    lines = vrLSSingleLine;
    isHidden = true;
  }

  // Must stay ahead of the fields below: members are initialized in the order of their
  // declaration, and the defaults there read it.
  const DsrBlock& values;
  const DataReportPlace& to;
  const std::string name;
  Rect rect;
  // Texts and pictures without the property have no border. An unknown number gives a single line.
  VRLineStyle lines = importedValue(kImportedLines, values.Number("Object.BorderStyle"), vrLSSingleLine);
  // Whether place also puts `lines` around the object as its border.
  bool hasFrame = true;
  bool isHidden = !values.Flag("Object.Visible", true);
  // Only 1 fills the background; a missing property or another number leaves it clear.
  FillStyle fill = values.Number("BackStyle") == 1 ? FillStyle::Solid : FillStyle::None;
  Color backColour = importedColour(values, "BackColor", kNoColour);
  Color lineColour = importedColour(values, "BorderColor", {});
};

// The makers by item type. A control of another type is passed over without an entry in the log.
const DataReportControls::Kind DataReportControls::kKinds[] = {
    {3, &DataReportControls::makeLabel}, {4, &DataReportControls::makeTextBox},
    {5, &DataReportControls::makeLine},  {6, &DataReportControls::makeShape},
    {7, &DataReportControls::makeImage}, {13, &DataReportControls::makeFunction},
};

DataReportControls::DataReportControls(RDReportDefinition& report, const DataEnvironmentRecord& environment,
                                       const std::string& formPath, DsrImportLog& log)
    : report_(report), environment_(environment), formPath_(formPath), log_(log) {}

// A later group for the same member replaces the earlier one. Only the pointer is kept, so the
// group has to live as long as controls may still ask for it.
void DataReportControls::NoteGroup(const std::string& member, RDGroupAreaPair& group) {
  groups_[member] = &group;
}

void DataReportControls::Import(const DsrBlock& values, int32_t type, const DataReportPlace& to) {
  const auto kind = std::ranges::find(kKinds, type, &Kind::type);
  if (kind == std::end(kKinds)) return;
  Control control(values, to);
  if (Made object = (this->*kind->make)(control)) place(std::move(object), control);
}

// Applies what the Control holds after its maker has run. The object is given away at the end, so
// every change to it has to come before InsertObject.
void DataReportControls::place(Made made, const Control& control) {
  RDAdornmentType border = *made->GetAdornment();
  BorderValues& look = border.edit();
  look.fillStyle = control.fill;
  if (control.hasFrame) look.SetLineStyles(control.lines);
  look.borderColour = control.lineColour;
  look.backColour = control.backColour;
  static_cast<void>(made->SetAdornment(border));  // Only formulas can fail, and there are none.

  RDReportObjectFormat format = *made->GetObjectFormat();
  if (control.isHidden) format.edit().shown = false;
  format.edit().horAlignment = control.alignment();
  static_cast<void>(made->SetObjectFormat(format));

  // The section grows when the control reaches below it, and never shrinks: at a height of 570 a
  // bottom of 700 makes it 700, while a bottom of 300 leaves 570.
  SetSectionHeight(report_, control.to.section,
                   std::max(control.to.section.GetHeight(), control.rect.bottom));
  Rect rect = control.rect;
  // A drawing works out its own extent. The span has to be recomputed for this section before its
  // rectangle is read, which then replaces that of the control.
  if (auto* drawing = dynamic_cast<RDDrawingObject*>(made.get())) {
    static_cast<void>(drawing->UpdateAfterChange());
    drawing->RecomputeSpan(&control.to.section, drawing->GetPosition());
    rect = drawing->GetContentRect();
  }
  InsertObject(report_, std::move(made), control.to.section, rect);
}

// ---- Texts and drawings

DataReportControls::Made DataReportControls::makeLabel(Control& control) {
  auto text = RDTextObject::CreateWithText(&control.to.section, control.values.Text("Object.Caption"),
                                           control.font(), control.textColour());
  // Set on the text itself; place puts the same alignment into the object's format.
  text->SetHorAlignment(control.alignment());
  return text;
}

DataReportControls::Made DataReportControls::makeLine(Control& control) {
  control.showDrawing();
  // The pen below draws the line already, so place must not add a border around it.
  control.hasFrame = false;
  const Rect& rect = control.rect;
  // The line runs from the top left corner along the longer side of the rectangle: 2000 wide and
  // 20 high gives a horizontal line at the top edge. Equal sides give a vertical one.
  const bool isHorizontal = rect.width() > rect.height();
  const Point end = isHorizontal ? Point{rect.right, rect.top} : Point{rect.left, rect.bottom};
  return std::make_unique<RDLineObject>(
      DrawingSpan{&control.to.section, rect.topLeft(), &control.to.section, end},
      DrawingPen{control.lines, kImportedLineWidth, control.lineColour});
}

static std::unique_ptr<RDReportObject> boxIn(RDSection& section, const Rect& rect, VRLineStyle lines) {
  // The pen gets no colour of its own. The colours come from the Control, when place sets the
  // adornment.
  return std::make_unique<RDBoxObject>(
      DrawingSpan{&section, rect.topLeft(), &section, {rect.right, rect.bottom}},
      DrawingPen{lines, kImportedLineWidth}, kNoColour);
}

DataReportControls::Made DataReportControls::makeShape(Control& control) {
  // The kind of shape is not read: each one becomes a rectangle.
  control.showDrawing();
  return boxIn(control.to.section, control.rect, control.lines);
}

// ---- Pictures

// What the control is too small to show is cut away at all sides, but for a twentieth of it.
static Rect croppedSides(Size picture, Size shown) {
  // A picture 3000 wide in a control of 1000 has 2000 too many, or 1000 at each side. Of these 950
  // are cut, which leaves 1100. For a picture smaller than the control the results are negative:
  // 1000 in 2000 gives -475.
  const int32_t across = (picture.cx - shown.cx) / 2 * 95 / 100,
                down = (picture.cy - shown.cy) / 2 * 95 / 100;
  return {across, down, across, down};
}

DataReportControls::Made DataReportControls::makePicture(const Control& control) {
  const auto reference = DsrBinaryRef::Parse(control.values, "Picture", formPath_);
  // Declared out here because the item is created from its path further down.
  RDTempFile file;
  if (!reference || !reference->ExtractPicture(file)) return nullptr;
  const CWaitCursor waiting;
  OwnedOleItem item(new RDOleItem(*report_.GetDocument()));
  // Any answer but 0 is an error, and makeImage then puts a box in the picture's place.
  if (item->CreateFromPictureFile(file.GetFilePath())) return nullptr;
  auto made = std::make_unique<RDOleObject>(&control.to.section, std::move(item));
  // Taken before the geometry is set, since the cropping is measured against the uncropped
  // picture.
  const Size natural = made->GetSize();
  made->RestorePictureGeometry(natural, croppedSides(natural, control.rect.size()), control.rect);
  return made;
}

DataReportControls::Made DataReportControls::makeImage(Control& control) {
  if (Made picture = makePicture(control)) return picture;
  log_.Log(textId::importedGraphicNotConverted, {control.name, control.to.name});
  // A red box with the control's position and size marks the lost picture. place reads these
  // fields, so the control's own colours and border have to be overwritten here. A control that is
  // not visible stays hidden.
  control.fill = FillStyle::Solid;
  control.backColour = rgb(255, 0, 0);
  control.lineColour = {};
  control.lines = vrLSSingleLine;
  return boxIn(control.to.section, control.rect, control.lines);
}

// ---- Values

DataReportControls::Made DataReportControls::makeField(const Control& control, RDFieldDefinition& field) {
  Made made;
  if (makeFieldObject(control.to.section, field, control.font()->GetKey(), made)) return nullptr;
  // The new object may be of another kind, which then keeps the text colour it was made with.
  if (auto* shown = dynamic_cast<RDFieldObject*>(made.get()))
    static_cast<void>(shown->SetTextColour(control.textColour()));  // It has no formula that could fail.
  return made;
}

DataReportControls::Made DataReportControls::makeTextBox(Control& control) {
  const std::string member = control.values.Text("DataMember"), name = control.values.Text("DataField");
  const auto column = environment_.ResolveControlField(member, name);
  RDDatabaseFieldDefinition* field = nullptr;
  // GetDatabaseField answers 0 on success, so the field is used only when both the environment and
  // the report know the column.
  if (column && !report_.GetFieldManager().GetDatabaseField(column->field, column->table, field))
    return makeField(control, *field);
  if (name.empty()) {
    log_.Log(textId::importedTextUnbound, {control.name, control.to.name});
  } else {
    // The log names the column as the environment resolved it or, failing that, as the control
    // wrote it.
    const DataEnvironmentRecord::Column sought = column.value_or(DataEnvironmentRecord::Column{member, name});
    log_.Log(textId::importedFieldInvalid, {sought.table, sought.field, control.name, control.to.name});
  }
  return nullptr;
}

// A record of a member above others stands in several rows, of which a running total counts the first. It is
// complete in footers only.
RDFieldDefinition* DataReportControls::makeTotalAbove(const Control& control, VRSummaryType operation,
                                                      RDFieldDefinition& field, RDGroupAreaPair& counted) {
  // A customer with three orders stands in three rows, and a plain sum would add a credit limit of
  // 100 up to 300. Counting only where the customer's group changes gives 100.
  const RDSection& section = control.to.section;
  if (section.IsHeader() || section.GetAreaKind() == AreaKind::Page || !canSummarize(operation, field))
    return nullptr;
  // Makes both conditions of the total: one from the counted member's group, the other from the
  // group in which the control stands. Outside groups the latter is null and gives a condition
  // that never applies.
  const auto onChangeOf = [](RDGroupAreaPair* group) {
    auto condition = makeRef<RDRunningTotalCondition>(group ? vrRTEvalOnChangeOfGroup : vrRTEvalNoCondition);
    condition->SetGroupArea(group);
    return condition;
  };
  RDRunningTotalFieldDefinition* total = nullptr;
  static_cast<void>(report_.GetFieldManager().GetRunningTotalField(
      {&field, operation}, control.name, onChangeOf(&counted), onChangeOf(control.to.group), total));
  return total;
}

RDFieldDefinition* DataReportControls::makeTotal(const Control& control, VRSummaryType operation) {
  const std::string member = control.values.Text("DataMember");
  const auto column = environment_.ResolveControlField(member, control.values.Text("DataField"));
  if (!column) return nullptr;
  const DeMember summarized = environment_.FindCommand(member);
  // Records of a grouping, or of a command with others below it, are repeated in the rows, so
  // these need a running total. The lowest commands have one row for each record, and a summary
  // formula will do.
  if (summarized.isGrouping || !environment_.GetChildren(*summarized.command).empty()) {
    // The group is known only if a header for this member has been imported before; otherwise
    // there is no total.
    const auto group = groups_.find(member);
    RDDatabaseFieldDefinition* field = nullptr;
    if (group == groups_.end() ||
        report_.GetFieldManager().GetDatabaseField(column->field, column->table, field))
      return nullptr;
    return makeTotalAbove(control, operation, *field, *group->second);
  }
  RDFormulaFieldDefinition* formula = nullptr;
  if (report_.GetFieldManager().AddFormulaField(control.name, {}, formula)) return nullptr;
  // Without the group's field it would be the total of the whole report.
  const RDGroupAreaPair* group = control.to.group;
  const std::string of =
      group ? ", " + group->GetGroupOptions().GetConditionField()->GetFormulaReference() : "";
  // For the column Amount of Orders the function's name is followed by "({Orders.Amount})" outside
  // groups. Within a group, a comma and the reference of its condition field come before the
  // closing bracket.
  formula->SetFormulaTextAndSyntax(std::string(summaryKindOf(operation).function) + "({" + column->table +
                                       '.' + column->field + '}' + of + ')',
                                   FLSyntax::Vantrel);
  return formula;
}

DataReportControls::Made DataReportControls::makeFunction(Control& control) {
  // Details get no totals, and the log does not mention it.
  if (control.to.isDetail) return nullptr;
  // A missing FunctionType reads as 0, a sum. An unknown number leaves this empty, and the control
  // is logged below.
  const auto operation = importedValue(kImportedFunctions, control.values.Number("FunctionType"),
                                       std::optional<VRSummaryType>());
  RDFieldDefinition* total = operation ? makeTotal(control, *operation) : nullptr;
  auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(total);
  // A running total is no formula, so the cast gives null and nothing is compiled. A formula that
  // does not compile is logged but still placed; only a missing total leaves the control out.
  if (!total || (formula && formula->Compile()))
    log_.Log(control.values.Text("DataField").empty() ? textId::importedFunctionUnbound
                                                      : textId::importedFunctionInvalid,
             {control.name, control.to.name});
  return total ? makeField(control, *total) : nullptr;
}

}  // namespace vr
