// Subreports in the content of a page, and what viewers ask of them:
//
//   66 { common, font, index of the subreport's page, tool tip, second text, caption of its tab }
//   80 { common, font, caption, caption of its tab, tool tip, second text }                         on demand
#include "formula/host.h"
#include "output/formatting/subreport/formatted_subreport.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"
#include "report/sources/record_reader.h"
#include "report/sources/subreport_source.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr uint16_t kInPlaceTag = 66, kOnDemandTag = 80;

// An index of -1 stands for no font, so the field is written in either case and those after it
// keep their places.
ErrorCode writeFontIndex(PageContentWriter& stream, const RDFontColourInstance* font) {
  return stream.WriteCompactShort(font ? stream.LookupObjectIndex(*font) : int16_t(-1));
}

const char* areaCode(AreaKind kind) {
  switch (kind) {
    case AreaKind::Page: return "P_";
    case AreaKind::Report: return "R_";
    case AreaKind::Group: return "G_";
    case AreaKind::Detail: return "D_";
    default: return "U_";
  }
}

}  // namespace

// ---- For a viewer

// The name tells where in the design the subreport stands: "SR_G_0_H_0_120_0".
ErrorCode describeSubreport(const PFFormattedObject& shown, DrillDownInfo& info) {
  // Emptied first, so that a caller who gets the failure below finds nothing left from an earlier
  // object.
  info = {};
  const PFFormattedSection* section = shown.GetSection();
  if (!section) return QMSetError(error::notSupported);
  const Rect box = shown.GetRect();
  // The middle of the object, moved from the section's coordinates to those around it: with the
  // section at x = 1000, a box from 100 with a width of 50 gives 1000 + 100 + 25 = 1125.
  info.place = section->position + Point{box.left + box.width() / 2, box.top + box.height() / 2};
  const RDSectionIdentifier place = section->GetSection().GetIdentifier();
  const Point design = shown.GetReportObject().GetPosition();
  // In the example above, G and 0 are the area and its group number, H a header, 0 the section's
  // index, and 120 and 0 the position in the design. None of it depends on the record, so the
  // object has the same name wherever it is repeated.
  info.text = std::string("SR_") + areaCode(place.kind) + std::to_string(place.groupNumber) +
              (place.header ? "_H_" : "_F_") + std::to_string(place.index) + "_" + std::to_string(design.x) +
              "_" + std::to_string(design.y);
  return 0;
}

ErrorCode openSubreport(const PFFormattedObject& shown, const DSDataSourceParameters* linked,
                        FLVariableValueSet* sharedAtStart, const DSReportParameters& parent,
                        DSDataSourceBase*& source, Ref<DSReportParameters>& parameters) {
  source = nullptr;
  parameters = nullptr;
  // Without a section there is no record to open the subreport for. This is a success with a null
  // source, so a caller has to look at the source as well as the error.
  if (!shown.GetSection()) return 0;
  const auto& object = static_cast<const RDSubreportObject&>(shown.GetReportObject());
  Ref<DSRecordReader> reader;
  if (auto e = shown.GetSection()->OpenRecordReader(reader)) return e;
  return guarded([&]() -> ErrorCode {
    // Declared outside the branch because linked points into it until the values have been copied
    // below.
    std::unique_ptr<DSDataSourceParameters> asked;
    if (!linked) {
      if (auto e = UpdateSubreportParameters(object, parent, *reader, asked))
        return QMSetError(error::subreportDataNotRead, e);
      linked = asked.get();
    }
    if (auto e = BuildSubreportSource(object, *linked, *reader, {}, source)) return e;
    parameters = makeRef<DSReportParameters>(object.GetSubreportDocument());
    // A copy, since the values belong either to the object on the page or to asked, which ends
    // with this function.
    parameters->AddCopy(*linked);
    parameters->sharedAtStart = Ref(sharedAtStart);
    return 0;
  });
}

// ---- In its place

void PFFormattedSubreportObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  // Save asks the stream for the indexes of this font and of this object, so both are registered
  // here.
  stream.AddFont(fontColour_.get());
  stream.AddSubreportObject(*this);
}

ErrorCode PFFormattedSubreportObject::Save(PageContentWriter& stream, Point offset) {
  if (auto e = stream.BeginRecord(kInPlaceTag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  if (auto e = writeFontIndex(stream, fontColour_.get())) return e;
  if (auto e = stream.WriteCompactShort(stream.GetSubreportObjectIndex(*this))) return e;
  // The tool tip and the second text. They come before the tab's caption here but after it in the
  // record on demand, and the order must stay as listed at the top.
  if (auto e = saveTexts(stream)) return e;
  if (auto e = stream.WriteStringInCharset(tabCaption_)) return e;
  return stream.EndRecord();
}

// ---- On demand

void PFFormattedSubreportCaption::RegisterResources(PageContentWriter& stream) {
  // Goes straight to PFFormattedObject, past the class for lines: the record holds plain text in
  // one font, which is added below.
  PFFormattedObject::RegisterResources(stream);
  stream.AddFont(fontColour_.get());
}

// Only what this piece shows, so that nobody shows a caption twice that goes on at the next page.
std::string PFFormattedSubreportCaption::textOnPage() const {
  // Without lines there is nothing to divide, so the first piece writes the whole caption and a
  // resumed one writes nothing.
  if (!countLines()) return IsResumed() ? std::string() : caption_;
  const RDParagraph& paragraph = *(*paragraphs_)[0];
  const std::string& text = paragraph.GetElement(0).GetText();
  const auto startOf = [&](uint32_t line) {
    // The limit of the last piece lies one past the last line. It counts as the end of the text,
    // so that piece takes all the rest.
    return line < paragraph.GetLineCount() ? paragraph.GetLineStart(line).start.offset : text.size();
  };
  const size_t start = startOf(GetShownLines().first);
  return text.substr(start, startOf(GetShownLines().limit) - start);
}

ErrorCode PFFormattedSubreportCaption::save(PageContentWriter& stream, Point offset,
                                            std::optional<CellPlace>) const {
  // 1: the default character set.
  const uint8_t charSet = fontColour_ && fontColour_->font ? fontColour_->font->GetCharSet() : 1;
  if (auto e = stream.BeginRecord(kOnDemandTag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  if (auto e = writeFontIndex(stream, fontColour_.get())) return e;
  if (auto e = stream.WriteStringInCharset(textOnPage(), charSet)) return e;
  if (auto e = stream.WriteStringInCharset(tabCaption_)) return e;
  if (auto e = saveTexts(stream)) return e;
  return stream.EndRecord();
}

}  // namespace vr
