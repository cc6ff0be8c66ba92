/*
 * Gathers what the format dialogs need of an object into a FormatSample, and paints such a sample.
 * The formats are copied first; then takeText or takeField fills in what a text or a field keeps
 * elsewhere. Painting works from the sample alone and does not go back to the object. Whether
 * `field` is set decides between a formatted sample value and a line that names the kind of
 * object. The view holds only a pointer, so each repaint shows the sample as it stands at that
 * moment.
 */
#include "designer/format/format_sample.h"

#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/style.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/fields/sample_length.h"
#include "report/fields/whole_numbers.h"
#include "report/text/text_object.h"
#include "text_ids.h"
#include "values/format.h"

namespace vr {
namespace {

constexpr Color kPaper{0xFFFFFF};

// The first kind that applies names the object.
struct KindName {
  bool (RDReportObject::*applies)() const;
  uint32_t text;
};
constexpr KindName kKindNames[] = {
    {&RDReportObject::IsTextObject, textId::textObject},
    {&RDReportObject::IsSubreportObject, textId::subreportObject},
    {&RDReportObject::IsChartObject, textId::chartObject},
    {&RDReportObject::IsCrossTabObject, textId::crossTabObject},
    {&RDReportObject::IsOlapGridObject, textId::olapGridObject},
    {&RDReportObject::IsOlapGridSectionHeadingObject, textId::olapGridLabels},
    {&RDReportObject::IsOleObject, textId::oleObject},
    {&RDReportObject::IsBlobFieldObject, textId::blobFieldObject},
    {&RDReportObject::IsMapObject, textId::mapObject},
};

bool mayGrow(const RDReportObject& object) {
  return !object.IsGridObject() && !object.IsAnalysisObject() && !object.IsOleObject() &&
         !object.IsTextObjectInCrossTab() && !object.IsOlapGridSectionHeadingObject() &&
         !object.IsFieldObjectInCrossTab();
}

// Tries three sources in order. A text has fonts and colours by position, so those at position 0
// speak for it. Other objects may answer null for a font of their own, and then the font for new
// fields stands in.
RDFontColour fontColourOf(const RDReportObject& object) {
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    return RDFontColour(text->GetFontAt(0), text->GetTextColourAt(0));
  if (const RDFontColour* own = object.GetFontColour()) return *own;
  return RDFontColour(
      GetNewObjectFont(*object.GetReportDefinition()->GetFontManager(), NewObjectFontSlot::Field));
}

// `field` may be null. The format, the paragraph and the spacing are taken even so, while
// valueType stays Unknown and length stays 0.
void takeField(FormatSample& sample, const RDFieldDefinition* field, const RDFieldFormat& format) {
  sample.field = format;
  const RDStringFieldFormatInstance& text = *format.string;
  sample.paragraph = {.leftIndent = text.leftIndent,
                      .rightIndent = text.rightIndent,
                      .firstLineIndent = text.firstLineIndent,
                      .lineSpacing = text.lineSpacing,
                      .lineSpacingType = text.lineSpacingType};
  sample.characterSpacing = text.characterSpacing;
  if (!field) return;
  sample.valueType = formatTypeOf(*field);
  sample.length = sampleLengthOf(*field);
}

void takeText(FormatSample& sample, const RDTextObject& text) {
  sample.isTextObject = true;
  sample.object.edit().horAlignment = text.GetHorAlignment();
  // A text without paragraphs has no element 0; the sample then keeps a default ParagraphFormat.
  if (text.GetParagraphs().GetSize()) sample.paragraph = text.GetParagraphs()[0]->GetFormat();
  sample.characterSpacing = text.GetCharacterSpacing();
  sample.suppressIfDuplicated = text.GetSuppressIfDuplicated();
  sample.suppressEmbeddedFieldBlankLines = text.suppressEmbeddedFieldBlankLines;
  sample.maxNumberOfLines = text.GetMaxNumberOfLines();
}

// Needs `sample.field`; PaintFormatSample calls it only when there is one.
void drawValue(const FormatSample& sample, QMDrawContext& context, const Rect& room) {
  FLValueFormat shown;
  FLValueBox box{.context = &context,
                 .fontColour = sample.fontColour.values(),
                 .alignment = sample.object->horAlignment,
                 .size = room.size()};
  // An answer other than zero ends the drawing here, and the sample shows only its paper and
  // border.
  if (FLValue::FormatSample(shown, sample.valueType, sample.length, *sample.field->values(), box)) return;
  FLValue::DrawText(shown, context, room);
}

// Where the line of a text begins, which is `width` wide. The name of a subreport stands as the design shows
// it (RDSubreportObject::DrawContent): in the middle, unless its alignment says otherwise.
int32_t startOfText(const FormatSample& sample, int32_t width, const Rect& room) {
  const int32_t alignment = sample.object->horAlignment;
  // With a room from 140 to 1140 and a text 400 wide, 600 are free: centred text begins at 440,
  // right-aligned text at 740, and the rest at 140. A text wider than the room makes this
  // negative, so it begins left of the room and is clipped there.
  const int32_t free = room.width() - width;
  if (sample.isTextObject && alignment == vrHorCenterAlign) return room.left + free / 2;
  if (sample.isTextObject || sample.isSubreport) {
    if (alignment == vrRightAlign) return room.left + free;
    if (sample.isSubreport && alignment != vrLeftAlign && alignment != vrJustified)
      return room.left + free / 2;
  }
  return room.left;
}

void drawKindName(const FormatSample& sample, QMDrawContext& context, const Rect& room) {
  const int32_t left = startOfText(sample, context.GetTextExtent(sample.text).cx, room);
  context.TextOut({.at = {left, room.top}, .text = sample.text, .options = ETO_CLIPPED, .box = &room});
}

}  // namespace

FormatSample MakeObjectSample(const RDReportObject& object) {
  FormatSample sample{.object = *object.GetObjectFormat(),
                      .border = *object.GetAdornment(),
                      .fontColour = fontColourOf(object),
                      .isSubreport = object.IsSubreportObject(),
                      .isBlobField = object.IsBlobFieldObject(),
                      .isGrid = object.IsGridObject(),
                      .mayGrow = mayGrow(object)};
  // If no kind applies, the text stays empty.
  for (const KindName& kind : kKindNames) {
    if (!(object.*kind.applies)()) continue;
    sample.text = resourceText(kind.text);
    break;
  }
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object)) takeText(sample, *text);
  // A field object must have a format here, but it may lack a definition, which takeField allows
  // for.
  if (object.IsFieldObject()) takeField(sample, object.GetFieldDefinition(), *object.GetFieldFormat());
  return sample;
}

// The object format and the border keep their defaults, since an element inside a text supplies
// only its font, its field and its spacing.
FormatSample MakeFieldElementSample(const RDFieldElement& element) {
  FormatSample sample{.fontColour = element.GetFontColour()};
  takeField(sample, element.GetFieldDefinition(), element.GetFieldFormat());
  // Must follow takeField, which has just set the spacing from the string format; that of the
  // element replaces it.
  sample.characterSpacing = element.GetCharacterSpacing();
  return sample;
}

void PaintFormatSample(const FormatSample& sample, CDC& dc, Rect room) {
  dc.FillSolidRect(room, kPaper);
  const int saved = dc.SaveDC();
  dc.IntersectClipRect(room);
  {  // The context gives the device back before its state is restored.
    QMDrawContext context(dc);
    // The margin is in twips, so it is taken off after the conversion from pixels: a room 2880
    // twips wide leaves 2600 for the content.
    const Rect content = context.DeviceRectToTwips(room).inflated(-kPaperMargin, -kPaperMargin);
    // Drawn before the clipping to `content`, so that parts of a border that lie outside this
    // rectangle can still use the margin.
    sample.border->Draw(content, context);
    // Without a usable font neither a value nor a name is drawn.
    if (context.SelectFont(sample.fontColour.GetFont())) {
      // A transparent background keeps what the border has painted visible behind the characters.
      dc.SetBkOpaque(false);
      dc.SetTextColor(sample.fontColour.GetColour());
      context.IntersectClipRect(content);
      sample.field ? drawValue(sample, context, content) : drawKindName(sample, context, content);
    }
  }
  // Also takes back both clip regions, the colours and the background mode.
  dc.RestoreDC(saved);
}

void FormatSampleView::Open(CDialog& page, const FormatSample& sample) {
  // Set before the window exists, so that no paint message can come while the sample is still
  // missing.
  sample_ = &sample;
  CreateEx(0, windowClass(), {}, WS_CHILD | WS_VISIBLE | WS_BORDER, {}, &page, 0);
  page.PlaceOver(kPlace, *this);
}

void FormatSampleView::OnPaint(CDC& dc) {
  if (sample_) PaintFormatSample(*sample_, dc, GetClientRect());
}

}  // namespace vr
