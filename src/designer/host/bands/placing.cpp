// What a design host places in a section, and the height of that.
#include "automation/fields/field_values.h"
#include "automation/served/places.h"
#include "designer/experts/crosstab/cross_tab_sheet.h"
#include "designer/experts/subreport/insert_sheet.h"
#include "designer/host/bands/section_design.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "framework/options/options_store.h"
#include "model/IDReport.h"
#include "report/bands/areas.h"
#include "report/commands/formats/insert_new_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/formats/unbound_fields.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/insert_text.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/report_definition.h"
#include "report/document/without_undo.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "text_ids.h"

namespace vr {

static Rect rectOf(Point at, Size size) {
  return Rect{0, 0, size.cx, size.cy}.moved(at);
}

// The place of a new object, as large as the report has told its host that it will be.
template <class Measure>  // (IDReport&, width, height)
static Rect announcedRect(RDReportDocument& document, Point at, Measure measure) {
  ComPtr<IDReport> report;
  refuse(document.ExternalQueryInterface(IDReport::iid, report.outVoid()));
  Size size;
  // The member functions of IDReport fit here as they are; insertUnboundField passes a lambda,
  // since its size depends on the value type too.
  refuse(std::invoke(measure, *report, &size.cx, &size.cy));
  return rectOf(at, size);
}

// ---- The height

Status SectionDesign::changeSectionHeight(Ready, int32_t height) {
  RDSection& section = object();
  using Guidelines = SectionHeightCommand::Guidelines;
  // A height below the section's minimum is raised to it: 100 asked where 240 is needed gives 240.
  // Guidelines are adjusted only where objects are not placed freely.
  return document()->SubmitCommand(std::make_unique<SectionHeightCommand>(
      *document(), section, std::max(checkedPoint(0, height).y, section.GetMinimumHeight()),
      section.GetSectionOptions()->freeFormPlacement ? Guidelines::Stay : Guidelines::Adjust));
}

// ---- Fields

// Only the first records' section that is no background has headings above it.
bool SectionDesign::getsHeadings() const {
  const RDSection& section = object();
  const RDArea& area = *section.GetArea();
  if (area.GetAreaPair()->GetKind() != AreaKind::Detail || report().settings.kind != ReportKind::Columnar)
    return false;
  // Each section before this one must be a background. With a background, A and B in that order, A
  // passes, B fails at A, and the background itself fails at the last line.
  for (const auto& other : area.GetSections()) {
    if (other.get() == &section) break;
    if (!other->GetSectionOptions()->underlaySection) return false;
  }
  return GetNewObjectOptions().InsertHeadings && !section.GetSectionOptions()->underlaySection;
}

Status SectionDesign::insertFieldObject(Ready, RDFieldDefinition& field, int32_t left, int32_t top) {
  const Point at = checkedPoint(left, top);
  const LogicalFont* font = fontOfNewField(report(), field);
  if (!font) return E_OUTOFMEMORY;
  // The host gives only the corner; size and font are worked out from the field, and the font goes
  // along by its key.
  return submit<InsertFieldCommand>(field, FieldInsertion{.section = object(),
                                                          .rect = rectOf(at, sizeOfNewField(report(), field)),
                                                          .font = font->GetKey(),
                                                          .withHeading = getsHeadings()});
}

Status SectionDesign::insertSpecialVarObject(Ready ready, VRSpecialVarType type, int32_t left, int32_t top) {
  RDSpecialVarFieldDefinition* field = nullptr;
  if (auto e = report().GetFieldManager().GetSpecialVarField(type, field)) return e;
  // From here on the special field is placed like any other, with the same check of the corner and
  // the same rule for headings.
  return insertFieldObject(ready, *field, left, top);
}

// The object gets its name directly: a command for that would be a second step to undo.
Status SectionDesign::insertUnboundField(Ready, int32_t left, int32_t top, VRFieldValueType valueType) {
  // A value type without an unbound kind ends here, before the report is changed.
  const UnboundKind* kind = findUnboundKind(FromAutomationValueType(valueType));
  if (!kind) return E_INVALIDARG;
  const auto measure = [&](IDReport& report, int32_t* width, int32_t* height) {
    return report.getUnboundFieldDefaultSize(valueType, width, height);
  };
  const Rect rect = announcedRect(*document(), checkedPoint(left, top), measure);
  const LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return E_OUTOFMEMORY;
  // The name must be free, because after the command it is what leads to the new formula: submit
  // returns just a status.
  const std::string name = freeUnboundName(report(), *kind);
  const Status status = submit<InsertFieldByNameCommand>(
      textId::insertField, name, kind->type,
      FieldInsertion{
          .section = object(), .rect = rect, .font = font->GetKey(), .withHeading = getsHeadings()});
  // If the command failed, the formula or its object may not be found; naming is then skipped and
  // the status tells the outcome.
  const RDFormulaFieldDefinition* formula = report().GetFieldManager().FindFormulaFieldByName(name);
  if (RDFieldObject* shown = formula ? object().FindFieldObject(*formula) : nullptr) shown->SetName(name);
  return status;
}

// ---- Texts, lines and boxes

Status SectionDesign::insertTextObject(Ready, int32_t left, int32_t top) {
  return submit<InsertTextObjectCommand>(
      object(), announcedRect(*document(), checkedPoint(left, top), &IDReport::getTextObjectDefaultSize));
}

template <class Insert>
Status SectionDesign::insertDrawing(Point from, RDSection* endSection, Point to) {
  from = checkedPoint(from.x, from.y);
  to = checkedPoint(to.x, to.y);
  // No end section means that the drawing ends in the section where it starts.
  RDSection& end = endSection ? *endSection : object();
  requireEndBelow(object(), &end);
  Rect rect;
  {  // The end section lists this line while it lives, so it goes before the command looks there.
    // A temporary line serves boxes too: it works out the rectangle from the start to the end,
    // which may lie in a lower section.
    RDLineObject measured({&object(), from, &end, to}, {});
    measured.RecomputeSpan(&object(), from);
    rect = measured.GetContentRect();
  }
  // An end to the left of or above the start is refused. Zero passes, so a level line, which has
  // no height, is accepted.
  if (rect.width() < 0 || rect.height() < 0) return E_INVALIDARG;
  return submit<Insert>(object(), rect, DrawingEndRequest{end, to});
}

Status SectionDesign::insertLineObject(Ready, int32_t topX, int32_t topY, int32_t bottomX, int32_t bottomY,
                                       RDSection* endSection) {
  return insertDrawing<InsertLineCommand>({topX, topY}, endSection, {bottomX, bottomY});
}
Status SectionDesign::insertBoxObject(Ready, int32_t topX, int32_t topY, int32_t bottomX, int32_t bottomY,
                                      RDSection* endSection) {
  return insertDrawing<InsertBoxCommand>({topX, topY}, endSection, {bottomX, bottomY});
}

// ---- Pictures and objects of other programs

// The report has kept the new object since the host asked for its size (getOleSize, getPictureSize).
Status SectionDesign::insertOleObject(Ready, int32_t left, int32_t top) {
  const Point at = checkedPoint(left, top);
  auto* kept = dynamic_cast<RDOleItem*>(report().GetOleItem());
  if (!kept) return E_UNEXPECTED;
  // Must come before the item is taken: if it refuses, the report still has the item.
  requireReady();
  // Ownership moves here: the report lets go of the item without deleting it, and `item` owns it
  // from the next line on. With deletion the pointer would dangle.
  report().SetOleItem(nullptr, /*deleteOld=*/false);
  OwnedOleItem item(kept);
  // This size stays where the item tells no extent.
  Size size = RDOleObject::kSizeWithoutPicture;
  if (Size extent; item->GetExtentInTwips(extent)) size = extent;
  return submit<InsertObjectFromDataCommand>(std::move(item), object(), rectOf(at, size));
}

Status SectionDesign::pasteObject(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom,
                                  RDSection* endSection, int32_t endRight, int32_t endBottom) {
  const Rect rect = checkedRect(left, top, right, bottom);
  requireEndBelow(object(), endSection);
  const std::shared_ptr<const DataObject> data = clipboard();
  // An empty clipboard is no error: S_FALSE is a success code, and no command is submitted.
  if (data->formats().empty()) return S_FALSE;
  // Stays empty without an end section; endRight and endBottom are then not read.
  std::optional<DrawingEndRequest> end;
  if (endSection) end.emplace(DrawingEndRequest{*endSection, checkedPoint(endRight, endBottom)});
  return submit<InsertObjectsCommand>(data, object(), rect, end);
}

Status SectionDesign::DeleteObject(Ready, RDReportObject& deleted) {
  // The layout follows only if the object is tied to a guideline and its section does not place
  // objects freely.
  const bool followsGuideline =
      deleted.FindGuidelineConnection() && !deleted.GetSection()->GetSectionOptions()->freeFormPlacement;
  using Layout = ClearObjectCommand::Layout;
  return submit<ClearObjectCommand>(deleted, followsGuideline ? Layout::Follows : Layout::Stays);
}

// ---- What a dialog makes

Status SectionDesign::insertCrossTab(Ready, HostWindow parent, int32_t left, int32_t top) {
  // Place and section are checked before the dialog opens, so that the user does not fill it in
  // for nothing.
  const Point at = checkedPoint(left, top);
  if (!object().CanInsertSummaryField()) return QMSetError(error::invalidSection);
  const std::optional<VCrossTabDescription> grid =
      RunCrossTabExpert(parent, report(), {}, CrossTabOrigin::New);
  if (!grid) return {};
  return submit<InsertCrossTabCommand>(*grid, object(),
                                       announcedRect(*document(), at, &IDReport::getCrossTabDefaultSize));
}

// Whether the host gave an array of report designers, or none (HostDesigners).
static bool areDesigners(const VARIANT& given) {
  // VT_EMPTY and VT_ERROR stand for no array, the latter being how Automation passes an omitted
  // argument. The type must match one of these exactly, and what lies behind VT_BYREF | VT_VARIANT
  // is not looked at here.
  const VarType kinds[] = {VT_EMPTY, VT_ERROR, VT_BYREF | VT_VARIANT, VT_ARRAY | VT_VARIANT,
                           VT_ARRAY | VT_DISPATCH};
  return std::ranges::count(kinds, given.vt);
}

Status SectionDesign::insertSubreport(Ready, HostWindow parent, int32_t left, int32_t top,
                                      const VARIANT& designers, IDispatch* components) {
  const Point at = checkedPoint(left, top);
  if (!areDesigners(designers)) return DISP_E_TYPEMISMATCH;
  if (document()->IsSubreport()) return QMSetError(error::invalidSection);
  // Comes after the checks, so that a call which they refuse never gets this far. False ends the
  // method before anything is inserted.
  if (!MayEmptyHistory(*document())) return {};
  return InsertSubreport(parent, object(), at, HostDesigners(designers, components));
}

// A "hyperlink" is a subreport from a file, which opens on demand.
Status SectionDesign::insertHyperLinks(Ready, HostWindow parent, int32_t left, int32_t top) {
  const Point at = checkedPoint(left, top);
  if (document()->IsSubreport()) return QMSetError(error::invalidSection);
  if (!MayEmptyHistory(*document())) return {};
  // `opened` owns what was opened and lives until the end of the method, past PlaceSubreport,
  // which gets only a reference.
  const std::unique_ptr<UnplacedSubreport> opened = askForSubreportFile(parent, *document());
  if (!opened) return {};
  // The Ready argument dates from before the dialog, so readiness is asked for again before the
  // report is changed.
  requireReady();
  if (auto e = PlaceSubreport(object(), at, *opened->get(), InsertSubreportCommand::Shown::OnDemand))
    return e;
  // The barrier goes in only after the subreport is placed; a failure above returns without one.
  return document()->SubmitCommand(std::make_unique<HistoryBarrierCommand>(*document()));
}

}  // namespace vr
