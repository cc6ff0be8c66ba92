// How a section gets new objects from its clients.
#include "automation/charts/new_chart.h"
#include "automation/fields/field_collections.h"
#include "automation/fields/field_values.h"
#include "automation/served/places.h"
#include "automation/structure/section_proxy.h"
#include "engine/grids/object/cross_tab_object.h"
#include "formula/error.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/document/summary_info.h"
#include "framework/draw/font_manager.h"
#include "framework/objects/automation_error.h"
#include "framework/options/designer_options.h"
#include "platform/base/enum_value.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/commands/formats/insert_new_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/formats/unbound_fields.h"
#include "report/definition/report_definition.h"
#include "report/document/reimport.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/objects/blob_object.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/text/line_width.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Twips.
constexpr Size kPictureSize{1440, 1440}, kTextSize{1440, 200}, kChartSize{5760, 2880};
// At 1440 twips to the inch, a subreport starts half an inch high, and 6 inches wide if the report
// has no width to offer.
constexpr int32_t kSubreportHeight = 720, kWidthOfEmptyReport = 8640;

Rect rectAt(Point at, Size size) {
  return {at.x, at.y, at.x + size.cx, at.y + size.cy};
}

// What begins above or left of the section stands at its edge, as it would after saving and opening.
Point placeInSection(int32_t left, int32_t top) {
  // Each coordinate is limited on its own: if checkedPoint returns (-300, 200) as it is, the
  // object stands at (0, 200).
  const Point at = checkedPoint(left, top);
  return {std::max(at.x, 0), std::max(at.y, 0)};
}

// A report that opens by itself may still have a faulty formula, which a subreport must not have.
Status failureToImport(ErrorCode failure) {
  const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  // Without a formula error in the chain, the client gets the plain error. With one, the chain's
  // message is appended to the error's text, so that the reason reaches the client under the same
  // error number.
  if (!FLFormulaErrorInfo::FindInChain(chain)) return QMSetError(error::reportNotLoaded);
  std::string reason;
  static_cast<void>(chain.GetDescribedMessage(reason));
  return SetAutomationError(ISection::iid, error::reportNotLoaded,
                            resourceText(error::reportNotLoaded.value) + " " + reason);
}

// ---- How large a field's values are

Size sampleSize(const RDReportObject& object, const ValueSample& sample) {
  Size size;
  // A failure goes to refuse, since the returned size has no room for a status.
  refuse(measureSample(sample, *object.GetFont(), *object.GetObjectFormat()->values(),
                       *object.GetFieldFormat()->values(), size));
  return size;
}

// Measures with the object's own font and formats. So the object must already exist and have its
// final format, which is why addField fixes the sign of a percentage before it asks for the size.
Size sizeForValues(const RDReportObject& object, const RDFieldDefinition& field) {
  if (field.GetValueType() == FieldType::Blob) return object.GetNaturalSize().value_or(kPictureSize);
  Size size = sampleSize(object, sampleOf(field));
  // A sample without extent would give an object that cannot be seen, so width and height each
  // have their own fallback. The width may still grow below: the fallback of 1440 becomes 1944 for
  // a field that is evaluated before the records are read.
  if (size.cx == 0) size.cx = kTextSize.cx;
  if (size.cy == 0) size.cy = kTextSize.cy;
  // What is known before the first record may turn out longer: a title, a file's name.
  if (field.IsEvaluatedBeforeReadingRecords()) size.cx = size.cx * 135 / 100;
  return size;
}

// A sum is wider than the field that it adds up, and columns may stand close together. So each ends where the
// next one begins, unless the program has given it a width.
void keepSumsApart(RDReportObject& added) {
  RDReportDefinition& report = *added.GetReportDefinition();
  // The new object must already be placed, because the sums are gathered from its section. It is
  // therefore in this list itself.
  std::vector<RDReportObject*> sums;
  for (const auto& object : added.GetSection()->GetObjects())
    if (const RDFieldDefinition* field = object->GetFieldDefinition(); field && field->IsSummaryField())
      sums.push_back(object.get());
  // Tells whether a sum's width may be changed. It may if it is still the width of a new field, or
  // if the sum ends exactly where another begins, which is how an earlier call of this function
  // leaves it. A different width is taken as the program's own and stays.
  const auto isAsAdded = [&](const RDReportObject& sum) {
    const Rect rect = sum.GetContentRect();
    return rect.width() == sizeOfNewField(report, *sum.GetFieldDefinition()).cx ||
           std::ranges::any_of(
               sums, [&](const RDReportObject* next) { return next->GetContentRect().left == rect.right; });
  };
  const auto endAt = [&](RDReportObject& sum, int32_t right) {
    Rect rect = sum.GetContentRect();
    rect.right = right;
    refuse(MoveObject(report, sum, rect));
  };
  // When the new sum meets itself here, nothing happens, since both conditions below need
  // different left edges.
  for (RDReportObject* other : sums) {
    // The new sum's rectangle is read again in each round because an earlier round may have
    // shortened it. A sum from 1000 to 4000 with others at 3000 and 2000 is cut to 3000, then to
    // 2000. In the other order it is cut to 2000 at once and 3000 no longer matters, so the
    // nearest neighbour decides either way.
    const Rect own = added.GetContentRect(), rect = other->GetContentRect();
    // Sums that share no height cannot run into each other. Edges that merely touch do not count
    // as shared height.
    if (rect.top >= own.bottom || rect.bottom <= own.top) continue;
    if (own.left < rect.left && rect.left < own.right) endAt(added, rect.left);
    // The new sum can also begin inside an older one: if that one reaches from 500 to 2500 and the
    // new one starts at 1000, the older one now ends at 1000.
    if (rect.left < own.left && own.left < rect.right && isAsAdded(*other)) endAt(*other, own.left);
  }
}

// Clients get the sign of a percentage at a fixed place, unlike the designer.
ErrorCode fixPercentSign(RDFieldObject& object) {
  // The format is changed in a copy and then set as a whole. A field of type Currency gets the
  // change in its currency format, a field of another type in its number format; the other half
  // stays as it was.
  RDFieldFormat format = *object.GetFieldFormat();
  const bool isAmount = object.GetFieldDefinition()->GetValueType() == FieldType::Currency;
  RDNumericFieldFormatInstance& values = (isAmount ? format.currency : format.number).edit();
  values.currencySymbolType = vrCSTFixedSymbol;
  values.currencyPositionType = vrTrailingCurrencyInsideNegative;
  return object.SetFieldFormat(format);
}

// A paragraph for each line of the text.
std::unique_ptr<RDTextObject> textOfParagraphs(RDSection& section, std::string_view text, LogicalFont* font) {
  // Each round cuts one line off the front of the text. "a\r\nb\n" gives three paragraphs, "a\r",
  // "b\r" and an empty one, because a break at the end opens a last line. An empty text gives one
  // empty paragraph, so the object is not left without one.
  auto made = std::make_unique<RDTextObject>(&section);
  for (bool ends = false; !ends;) {
    // If there is no break, find_first_of returns npos, the largest value, and min turns it into
    // the text's end. That also marks the last round.
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    ends = end == text.size();
    made->AddParagraph(std::make_unique<RDParagraph>())
        .AddElement(
            makeRef<RDTextElement>(std::string(text.substr(0, end)) + (ends ? "" : "\r"), font, Color{}));
    if (!ends) text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
  return made;
}

// ---- Subreports

// A new subreport goes again if no object has come to show it. It may be gone already: a host that hears of
// the object may delete it, and the subreport with it.
struct NewSubreport {
  RDReportDocument& parent;
  RDReportDocument& subreport;
  // Kept from the start, since a subreport that has been deleted can no longer be asked for its
  // number.
  const uint32_t number = subreport.GetSubdocumentNumber();
  ~NewSubreport() {
    // The order of the conditions matters. The pointer is at first only compared with what the
    // parent has under the number; the subreport itself is used only once this has shown that it
    // still exists.
    if (parent.FindSubdocument(number) == &subreport &&
        !FindSubreportObjectForDocument(*parent.GetReportDefinition(), subreport))
      parent.DestroySubdocument(subreport);
  }
};

// An imported subreport is called after its title, or else after its file.
std::string nameOfImport(RDReportDocument& subreport, const std::string& path) {
  // A title that already belongs to another subreport is passed over, and the name is then made
  // from the file's name. A report without summary information is treated like one without a
  // title.
  const SummaryInfo* summary = subreport.GetSummaryInfo();
  const std::string title = summary ? summary->GetTitle() : "";
  if (!title.empty() && !subreport.FindSubreportByName(title, &subreport)) return title;
  return FreeSubreportName(subreport, fileNameOf(path));
}

}  // namespace

// The common end of adding an object, whatever its kind. It takes over the object, puts it into
// the section and records the change. If the object is gone afterwards, this throws instead of
// returning a status, so callers can use the returned reference at once.
RDReportObject& RDSectionProxy::place(std::unique_ptr<RDReportObject> made, const Rect& rect) {
  RDReportObject& placed = InsertObject(report(), std::move(made), object(), rect);
  // A host that hears of the new object may delete it, or its section.
  const auto checkIsThere = [&] {
    // The address is only compared, so it may belong to an object that no longer exists. The
    // section is fetched anew through object() because it may have gone too.
    if (object().IndexOfObject(&placed) == kNotFound) throw COleException(E_POINTER);
  };
  RecordChange();
  checkIsThere();
  SetSectionHeight(report(), object(), object().GetHeight());  // never lower than its objects reach
  // The new height is another change that a host can hear of, so the first check is not enough.
  checkIsThere();
  return placed;
}

// ---- Fields

RDSectionProxy::Added RDSectionProxy::addField(RDFieldDefinition& field, Point at) {
  // The object is made, formatted and measured outside the section and placed last. Until then
  // made owns it, so an early return with an error frees it and leaves the section's objects as
  // they were.
  const LogicalFont* font = fontOfNewField(report(), field);
  if (!font) return E_OUTOFMEMORY;
  std::unique_ptr<RDReportObject> made;
  if (auto e = makeFieldObject(object(), field, font->GetKey(), made)) return e;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  // The cast is unchecked and relies on makeFieldObject making an RDFieldObject for a percentage.
  // The sign must be set before the size is taken, since the format has a part in the width.
  if (summary && summary->IsPercentage())
    if (auto e = fixPercentSign(static_cast<RDFieldObject&>(*made))) return e;
  const Size size = sizeForValues(*made, field);
  // Taken before made is moved away. The pointer stays good after place, which would have thrown
  // if the object had been deleted.
  auto* picture = dynamic_cast<RDBlobFieldObject*>(made.get());
  RDReportObject& placed = place(std::move(made), rectAt(at, size));
  if (picture) picture->RestorePictureGeometry(size, /*crop=*/{}, rectAt(at, size));
  if (summary) keepSumsApart(placed);
  return &placed;
}

RDSectionProxy::Added RDSectionProxy::AddFieldObject(Ready, const FieldArgument& field, int32_t left,
                                                     int32_t top) {
  // Fields are split between two methods by their value type: pictures go through
  // AddBlobFieldObject, the rest through this one. Both end in addField, which tells them apart by
  // the type again when it chooses the size.
  if (field->GetValueType() == FieldType::Blob) return QMSetError(error::invalidValueType);
  return addField(*field, placeInSection(left, top));
}

RDSectionProxy::Added RDSectionProxy::AddBlobFieldObject(Ready, const FieldArgument& field, int32_t left,
                                                         int32_t top) {
  if (field->GetValueType() != FieldType::Blob) return QMSetError(error::invalidValueType);
  return addField(*field, placeInSection(left, top));
}

RDSectionProxy::Added RDSectionProxy::AddSpecialVarFieldObject(Ready, VRSpecialVarType type, int32_t left,
                                                               int32_t top) {
  // A client can pass a number that is not among the enumeration's values, so it is checked before
  // the field manager sees it.
  if (!isKnownValue(type)) return E_INVALIDARG;
  RDSpecialVarFieldDefinition* field = nullptr;
  if (auto e = report().GetFieldManager().GetSpecialVarField(type, field)) return e;
  return addField(*field, placeInSection(left, top));
}

RDSectionProxy::Added RDSectionProxy::AddSummaryFieldObject(Ready ready, const FieldArgument& field,
                                                            VRSummaryType operation, int32_t left,
                                                            int32_t top, const VARIANT& second) {
  // Checked before the summary is made, so that a refusal leaves no new definition in the report.
  if (!object().CanInsertSummaryField()) return QMSetError(error::invalidSection);
  const Point at = placeInSection(left, top);
  const auto summaries = makeKept<CMSummaryFieldDefinitions>(*document());
  // The section decides what is added up: the group number of its area pair goes to Add along with
  // the field and the operation.
  const Result<RDFieldDefinition*> summary =
      summaries->Add(ready, object().GetAreaPair()->GetGroupNumber(), field, operation, second);
  if (summary.status) return summary.status;
  // If the section already shows this summary, no second object is made, and the client gets null
  // without an error.
  if (object().FindFieldObject(*summary.value)) return nullptr;
  return addField(*summary.value, at);
}

RDSectionProxy::Added RDSectionProxy::AddUnboundFieldObject(Ready, VRFieldValueType valueType, int32_t left,
                                                            int32_t top) {
  // Value types without an entry of their own are refused before anything is added to the report.
  const UnboundKind* kind = findUnboundKind(FromAutomationValueType(valueType));
  if (!kind) return E_INVALIDARG;
  const Point at = placeInSection(left, top);
  const LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return E_OUTOFMEMORY;

  // The formula and the object that shows it get the same name, so it must be chosen before either
  // exists.
  const std::string name = freeUnboundName(report(), *kind);
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = report().GetFieldManager().AddFormulaField(name, {}, formula)) return e;
  formula->SetFormulaTextAndSyntax(textOfNewFormula(kind->type), FLSyntax::Vantrel);
  if (auto e = formula->Compile()) return e;
  // Must exist before the change is announced. It notices if the formula is deleted meanwhile,
  // which the bare pointer could not tell.
  const FieldReference added(nullptr, formula, CountedAs::Nothing);
  report().Changed(ChangeFormulaAdded);
  if (!added) return E_POINTER;  // A host that heard of it has deleted it.

  std::unique_ptr<RDReportObject> made;
  if (auto e = makeFieldObject(object(), *formula, font->GetKey(), made)) return e;
  made->SetName(name);
  // The sample comes from the kind's own length, not from the field, and gives just the width. The
  // height is the font's size, so the fallbacks and the extra width of sizeForValues do not apply
  // here.
  const Size size{sampleSize(*made, {kind->type, kind->sampleLength}).cx, font->GetKey().size};
  return &place(std::move(made), rectAt(at, size));
}

// ---- Texts, lines, boxes and pictures

RDSectionProxy::Added RDSectionProxy::AddTextObject(Ready, const std::string& text, int32_t left, int32_t top,
                                                    std::optional<bool> formatted) {
  const Point at = placeInSection(left, top);
  LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Text);
  if (!font) return E_OUTOFMEMORY;
  // If the client leaves the argument out, the text counts as unformatted.
  std::unique_ptr<RDTextObject> made = formatted.value_or(false)
                                           ? textOfParagraphs(object(), text, font)
                                           : RDTextObject::CreateWithText(&object(), text, font);
  // Only a single plain run can be measured as one line. Other texts start with the fixed size,
  // whatever their length.
  const Size size =
      made->IsSinglePlainRun() ? Size{widthOfLine(text, *font), font->GetMetrics().height} : kTextSize;
  return &place(std::move(made), rectAt(at, size));
}

// The way of lines and boxes into the section. They differ just in make, which is a plain function
// pointer: the lambdas given for it cannot capture anything and get what they need from the span.
RDSectionProxy::Added RDSectionProxy::addDrawing(std::unique_ptr<RDReportObject> (*make)(const DrawingSpan&),
                                                 const Rect& rect,
                                                 const std::optional<SectionArgument>& end) {
  // The rectangle serves as two separate points. The first is measured in this section, the second
  // in the end section, so bottom may be smaller than top when the two sections differ.
  const Point start = placeInSection(rect.left, rect.top), last = placeInSection(rect.right, rect.bottom);
  RDSection& endSection = end ? **end : object();
  // A drawing may end in its own section or a later one, but not in an earlier one.
  if (report().GetSectionIndex(&endSection) < report().GetSectionIndex(&object())) return E_INVALIDARG;
  // Both sections must reach as far as the drawing's ends, or these would move.
  SetSectionHeight(report(), object(), std::max(object().GetHeight(), start.y));
  const auto endIsThere = [&] {  // A host that hears of the heights may delete the section.
    return report().GetSectionIndex(&endSection) != kNotFound;
  };
  // Heights are raised if needed and not lowered: with a height of 500, an end at 900 raises it to
  // 900, while an end at 300 changes nothing. The end section is looked up before and after, since
  // either change of height may lead to its deletion.
  if (endIsThere()) SetSectionHeight(report(), endSection, std::max(endSection.GetHeight(), last.y));
  if (!endIsThere()) return E_POINTER;
  std::unique_ptr<RDReportObject> made = make({&object(), start, &endSection, last});
  auto& drawing = static_cast<RDDrawingObject&>(*made);
  // Both steps come before placing, because place needs the rectangle that they work out.
  if (auto e = drawing.UpdateAfterChange()) return e;
  drawing.RecomputeSpan(&object(), drawing.GetPosition());
  // Moving made hands over the pointer but leaves the object where it is, so the reference can
  // still be used for the rectangle.
  return &place(std::move(made), drawing.GetContentRect());
}

RDSectionProxy::Added RDSectionProxy::AddLineObject(Ready, int32_t left, int32_t top, int32_t right,
                                                    int32_t bottom,
                                                    const std::optional<SectionArgument>& end) {
  return addDrawing(
      [](const DrawingSpan& span) -> std::unique_ptr<RDReportObject> {
        return std::make_unique<RDLineObject>(span, DrawingPen{});
      },
      {left, top, right, bottom}, end);
}

RDSectionProxy::Added RDSectionProxy::AddBoxObject(Ready, int32_t left, int32_t top, int32_t right,
                                                   int32_t bottom,
                                                   const std::optional<SectionArgument>& end) {
  return addDrawing(
      [](const DrawingSpan& span) -> std::unique_ptr<RDReportObject> {
        return std::make_unique<RDBoxObject>(span, DrawingPen{}, kNoColour);
      },
      {left, top, right, bottom}, end);
}

RDSectionProxy::Added RDSectionProxy::AddPictureObject(Ready, const std::string& path, int32_t left,
                                                       int32_t top) {
  const Point at = placeInSection(left, top);
  OwnedOleItem item(new RDOleItem(*document()));
  // The file is read before the object is made, so an unreadable picture adds nothing to the
  // section.
  if (auto e = item->CreateFromPictureFile(path)) return e;
  auto made = std::make_unique<RDOleObject>(&object(), std::move(item));
  // Must be taken before the call below, which empties made and fixes no order in which its
  // arguments are evaluated.
  const Size size = made->GetSize();
  return &place(std::move(made), rectAt(at, size));
}

// ---- Cross-tabs

RDSectionProxy::Added RDSectionProxy::AddCrossTabObject(Ready, int32_t left, int32_t top) {
  // A cross-tab is held to the same rule as a summary field: a section that cannot take one cannot
  // take the other.
  if (!object().CanInsertSummaryField()) return QMSetError(error::invalidSection);
  const Point at = placeInSection(left, top);
  std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateDefault(object());
  if (!made) return E_OUTOFMEMORY;
  const Size size = made->GetSize();
  return &place(std::move(made), rectAt(at, size));
}

// ---- Charts

RDSectionProxy::Added RDSectionProxy::AddGraphObject(Ready, VRGraphDataType data, int32_t left, int32_t top,
                                                     const VARIANT& crossTab) {
  const Point at = placeInSection(left, top);
  std::unique_ptr<RDChartObject> made = makeChart(*this, object(), data, crossTab);
  // Keeps the chart's own type, which the return value of place no longer has. The reference stays
  // good because place throws if the chart is gone.
  RDChartObject& chart = *made;
  place(std::move(made), rectAt(at, kChartSize));
  if (data == vrCrossTabGraph) chart.UpdateStyleFromData();  // The others have no data for their titles yet.
  return &chart;
}

// ---- Subreports

RDSectionProxy::Added RDSectionProxy::addSubreport(RDReportDocument& subreport, Point at) {
  LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return E_OUTOFMEMORY;
  // A subreport has no page areas, so the contents of these must move before the subreport is
  // shown. An imported report can bring some along.
  if (auto e = subreport.GetReportDefinition()->ConvertPageAreasToReportAreas()) return e;
  auto made = std::make_unique<RDSubreportObject>(&object(), font, Color{}, subreport.GetSubdocumentNumber());
  made->SetPromptingVarLinks(std::make_unique<RDSubreportPromptingVarLinkObject>());
  RDAdornmentType border = *made->GetAdornment();
  border.edit().SetLineStyles(vrLSSingleLine);
  if (auto e = made->SetAdornment(border)) return e;
  // At the section's edge, the frame would be cut off.
  const Rect frame = border->GetOuterRect({});
  // The frame lies outside the object's rectangle. If it reaches 20 twips to the left, an object
  // at 0 moves to 20, while one at 300 stays.
  at = {std::max(at.x, -frame.left), std::max(at.y, -frame.top)};
  // With a content width of 9000 and a frame that adds 40, the object is 8960 wide. If nothing is
  // left, it gets the fixed width.
  const int32_t width = GetContentWidth(report()) - frame.width();  // It may reach the page's right edge.
  return &place(std::move(made), rectAt(at, {width > 0 ? width : kWidthOfEmptyReport, kSubreportHeight}));
}

RDSectionProxy::Added RDSectionProxy::AddSubreportObject(Ready, std::string name, int32_t left, int32_t top) {
  if (name.empty()) return E_INVALIDARG;
  // A report with a parent is itself a subreport, and subreports cannot be nested.
  if (report().GetParentDefinition()) return QMSetError(error::invalidSection);
  const Point at = placeInSection(left, top);
  RDReportDocument* subreport = document()->CreateSubreport();
  if (!subreport) return E_OUTOFMEMORY;
  // Stands directly behind the creation, so that a return or an exception further down takes the
  // unshown subreport away again.
  const NewSubreport untilShown{*document(), *subreport};
  subreport->SetReportName(std::move(name));
  subreport->SetReportDefinition(std::make_unique<RDReportDefinition>(subreport));
  if (auto e = subreport->GetReportDefinition()->Initialize()) return e;
  return addSubreport(*subreport, at);
}

RDSectionProxy::Added RDSectionProxy::ImportSubreport(Ready, const std::string& path, int32_t left,
                                                      int32_t top) {
  if (report().GetParentDefinition()) return QMSetError(error::invalidSection);
  const Point at = placeInSection(left, top);
  RDReportDocument* subreport = nullptr;
  // The guard follows only after success, when there is a subreport for it to refer to.
  if (auto e = OpenAsSubreport(*document(), path, subreport)) return failureToImport(e);
  const NewSubreport untilShown{*document(), *subreport};
  subreport->importInfo = {};  // It does not follow its file.
  // A name that the opened report brings along is kept; the title and the file are asked only if
  // it has none.
  if (subreport->GetReportName().empty()) subreport->SetReportName(nameOfImport(*subreport, path));
  return addSubreport(*subreport, at);
}

}  // namespace vr
