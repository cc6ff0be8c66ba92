// A page, its sections, lines and boxes in the content stream:
//
//   9    width of the content, printable height, margins, page number, last page so far, flags,
//        count of subreports, printable width and height
//   67   a line: start, end, indexes of its report object, object format and border
//   68   a box: the same, flags
//   46   a section: its rectangle, background, flags, [its group,] its index
//        its objects, each in its own record
//   47
//   10   the end of what stands on the page   4   the end of the page
//
// The page of a subreport has only its lines, boxes and sections, between 11 { its index } and 12.
#include "framework/print/printer.h"
#include "output/content/page_content_stream.h"
#include "output/formatting/formatted_page.h"
#include "output/formatting/formatter.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"

namespace vr {
namespace {

// Writes one formatted page to the content stream, either as a whole page or as the page of a
// subreport inside another. A whole page takes two passes: RegisterResources hands the stream the
// sections, objects, formats, borders and group names, and the Save methods then refer to them by
// index. Within the second pass the geometry comes first, because working it out can widen the
// sections whose sizes are written after it. A nonzero error code ends the writing at once and
// travels up to PFFormattedPage::Save, which adds pageNotWritten.
enum Tag : uint16_t {
  PageEnd = 4,
  PageGeometry = 9,
  PageSectionsEnd = 10,
  WithinPageStart = 11,
  WithinPageEnd = 12,
  SectionStart = 46,
  SectionEnd = 47,
  LineRecord = 67,
  BoxRecord = 68,
};
enum PageFlag : uint8_t { IsLastPage = 1, LastPageIsKnown = 2, CountWasUnknown = 4, WithPlaceHolders = 8 };
enum BoxFlag : uint8_t { TopEdge = 1, BottomEdge = 2 };
// The kind of a section takes one of the lower seven bits, which leaves the top one free to be
// added: an underlaid group header gets 0x01 | 0x80 = 0x81.
constexpr uint8_t kDetails = 0x40, kUnderlays = 0x80;

uint8_t kindOnPage(const PFFormattedSection& section) {
  const bool header = section.IsHeader();
  switch (section.GetAreaKind()) {
    case AreaKind::Group: return header ? 0x01 : 0x02;
    case AreaKind::Report: return header ? 0x04 : 0x08;
    case AreaKind::Page: return header ? 0x10 : 0x20;
    default: return kDetails;
  }
}

// The content goes over as many sheets as it is wide.
int32_t widthInSheets(int32_t content, int32_t sheet) {
  // Rounds up to whole sheets: content 25000 on sheets of 10000 gives 34999 / 10000 = 3 sheets, so
  // 30000. A sheet without width is returned as it is, which also keeps the division from zero.
  // The 64-bit sum cannot overflow, and the result is capped to fit 32 bits.
  if (content <= sheet || sheet <= 0) return sheet;
  return int32_t(std::min<int64_t>((int64_t(content) + sheet - 1) / sheet * sheet, INT32_MAX));
}

ErrorCode writeGeometry(PFFormattedPage& page, PFPageContentStream& stream) {
  RDReportDefinition& report = page.GetFormattedReport().GetDefinition();
  PageMargins margins;
  report.GetPageMargins(margins);
  // A report without a printer still needs a paper size, which then comes from UnPrinter.
  const Size paper = report.GetPrinter() ? report.GetPrinter()->GetPaperSize() : UnPrinter().GetPaperSize();
  const Size printable{paper.cx - margins.left - margins.right, paper.cy - margins.top - margins.bottom};
  const PFReportFormatter* formatter = page.GetFormatter();
  // Without a formatter the last page counts as unknown and the pages so far as 0, but the page's
  // own lastPage can still set the flag.
  const bool known = formatter && formatter->IsLastPageKnown();
  const bool last = page.lastPage || (known && formatter->GetLastPageNumber() == page.GetPageNumber());

  return stream.WriteRecord(PageGeometry, /*lengthSize=*/2, [&]() -> ErrorCode {
    // WidenToGrids changes the page: it stores wider sizes in the sections. That is why the page
    // is not const here and why this record must precede the sections, which write those sizes.
    for (int32_t length : {widthInSheets(page.WidenToGrids(), printable.cx), printable.cy, margins.left,
                           margins.top, margins.right, margins.bottom})
      if (auto e = stream.WriteCompactLong(length)) return e;
    if (auto e = stream.WriteCompactULong(page.GetPageNumber())) return e;
    if (auto e = stream.WriteCompactULong(formatter ? formatter->GetPageCountSoFar() : 0)) return e;
    // The last page of a report whose last page is known, written with place holders, gives 1 | 2
    // | 8 = 11.
    if (auto e = stream.WriteByte(uint8_t((last ? IsLastPage : 0) | (known ? LastPageIsKnown : 0) |
                                          (page.formattedBeforeCountWasKnown ? CountWasUnknown : 0) |
                                          (stream.HasPlaceHolders() ? WithPlaceHolders : 0))))
      return e;
    if (auto e = stream.WriteCompactWord(stream.GetSubreportObjectCount())) return e;
    // This is the plain printable size; the first length of the record is the content rounded up
    // to whole sheets and may be larger.
    return stream.WriteCompactSize(printable);
  });
}

ErrorCode writeWhatStandsOn(const PFFormattedPage& page, PFPageContentStream& stream) {
  for (auto* list : {&page.GetLines(), &page.GetBoxes()})
    for (auto& object : *list)
      if (auto e = object->Save(stream)) return e;
  for (auto& section : page.GetSections())
    if (auto e = section->Save(stream)) return e;
  return 0;
}

// The page of a subreport begins no page in the stream, has no geometry and registers nothing
// here, so its records rely on indexes the stream already holds.
ErrorCode writeWithinPage(const PFFormattedPage& page, uint16_t index, PFPageContentStream& stream) {
  if (auto e = stream.WriteRecord(WithinPageStart, /*lengthSize=*/1,
                                  [&] { return stream.WriteCompactWord(index); }))
    return e;
  if (auto e = writeWhatStandsOn(page, stream)) return e;
  return stream.WriteMark(WithinPageEnd);
}

ErrorCode writeWholePage(PFFormattedPage& page, PFPageContentStream& stream) {
  // Place holders need both the option and at least one object on the page that can use them. The
  // answer goes into the page flags and decides how each object is saved.
  stream.BeginPage(
      page.GetFormattedReport().GetDefinition(),
      stream.GetOption(PageOption::PlaceHolders) & vrAllowPlaceHolders && page.HasPlaceHolderObjects());
  // Must come before the first record, since sections, lines and boxes look up their indexes while
  // they are being written.
  page.RegisterResources(stream);
  if (auto e = stream.WriteHeader()) return e;
  if (auto e = writeGeometry(page, stream)) return e;
  if (auto e = writeWhatStandsOn(page, stream)) return e;
  if (auto e = stream.WriteMark(PageSectionsEnd)) return e;
  if (auto e = stream.WriteMark(PageEnd)) return e;
  // Subreport pages follow the end mark of the page that holds them, and the pictures come last.
  if (auto e = stream.WriteSubreportPages()) return e;
  return stream.WritePictures();
}

bool isWritten(const PFFormattedObject& object, const PFPageContentStream& stream) {
  // Drawing objects are left out because lines and boxes have records of their own, written from
  // the lists of the page. The size is tested first, so a hidden field without width or height
  // stays out even when hidden fields are wanted.
  if (object.GetSize().cx < 1 || object.GetSize().cy < 1 || object.GetReportObject().IsDrawingObject())
    return false;
  return object.IsVisible() ||
         (object.GetReportObject().IsFieldObject() && stream.HasValueFormatOption(vrIncludeHiddenFields));
}

}  // namespace

// ---- A page

void PFFormattedPage::RegisterResources(PFPageContentStream& stream) const {
  for (auto& section : sections_) section->RegisterResources(stream);
  for (auto* list : {&lines_, &boxes_})
    for (auto& object : *list) object->RegisterResources(stream);
}

// The index matters only for the page of a subreport; a whole page ignores it.
ErrorCode PFFormattedPage::Save(PFPageContentStream& stream, uint16_t index) {
  const ErrorCode failure = guarded([&] {
    return stream.IsWithinPage() ? writeWithinPage(*this, index, stream) : writeWholePage(*this, stream);
  });
  return withCause(error::pageNotWritten, failure);
}

// ---- A section

void PFFormattedSection::RegisterResources(PFPageContentStream& stream) const {
  // Save passes over the same sections, so nothing is registered for a section that gets no
  // record.
  if (IsTransient()) return;
  for (auto& object : objects_) object->RegisterResources(stream);
  stream.AddSection(section_);
  if (GetAreaKind() != AreaKind::Group) return;
  // A group has several sections on a page, but its name is needed once.
  GroupPath path;
  std::string name;
  // The path alone is fetched first and looked up; a negative index means the stream does not have
  // it yet, and only then is the name fetched as well.
  if (GetGroupPath(path) && stream.GetGroupPathIndex(path) < 0 && GetGroupPath(path, &name))
    stream.AddGroupPathItem(section_, path, std::move(name));
}

ErrorCode PFFormattedSection::Save(PFPageContentStream& stream) const {
  if (IsTransient()) return 0;
  const Color background = options_ ? options_->backColor : kNoColour;
  // Within a subreport's page every section counts as details, whatever its area, and the group
  // index below is left out to match.
  const uint8_t kind = stream.IsWithinPage() ? kDetails : kindOnPage(*this);
  if (auto e = stream.WriteRecord(SectionStart, /*lengthSize=*/2, [&]() -> ErrorCode {
        if (auto e = stream.WriteCompactPoint(position)) return e;
        if (auto e = stream.WriteCompactSize(size)) return e;
        if (auto e = stream.WriteDWord(uint32_t(background))) return e;
        if (auto e = stream.WriteByte(kind | (IsUnderlay() ? kUnderlays : 0))) return e;
        if (!stream.IsWithinPage() && GetAreaKind() == AreaKind::Group) {
          // The path is built again just as in RegisterResources, so that it finds the index given
          // there.
          GroupPath path;
          GetGroupPath(path);
          if (auto e = stream.WriteCompactShort(stream.GetGroupPathIndex(path))) return e;
        }
        return stream.WriteCompactShort(stream.GetSectionIndex(section_));
      }))
    return e;
  // The section's own record is already closed here; its objects follow as separate records until
  // the end mark.
  for (auto& object : objects_) {
    if (!isWritten(*object, stream)) continue;
    const bool placeHolder = stream.HasPlaceHolders() && object->WritesAsPlaceholder();
    if (auto e = placeHolder ? object->SavePlaceholder(stream) : object->Save(stream, {})) return e;
  }
  return stream.WriteMark(SectionEnd);
}

// ---- A line or a box

void PFFormattedDrawingObject::RegisterResources(PFPageContentStream& stream) const {
  stream.AddReportObject(object_);
  stream.AddObjectFormat(object_.GetObjectFormat()->values().get());
  stream.AddBorder(border_.get());
}

ErrorCode PFFormattedDrawingObject::Save(PFPageContentStream& stream) const {
  // Without a border there is nothing to show, so leaving out the record counts as success.
  if (!border_) return 0;
  const bool isBox = !object_.IsLineObject();
  return stream.WriteRecord(isBox ? BoxRecord : LineRecord, /*lengthSize=*/1, [&]() -> ErrorCode {
    if (auto e = stream.WriteCompactPoint({rect_.left, rect_.top})) return e;
    if (auto e = stream.WriteCompactPoint({rect_.right, rect_.bottom})) return e;
    // The order is fixed by the format: report object, object format, border.
    for (int16_t index : {stream.GetReportObjectIndex(object_),
                          stream.GetObjectFormatIndex(object_.GetObjectFormat()->values().get()),
                          stream.GetBorderIndex(border_.get())})
      if (auto e = stream.WriteCompactShort(index)) return e;
    // A box with both edges gives 1 | 2 = 3, and one whose bottom is not drawn gives 1. The record
    // of a line ends without this byte.
    const uint8_t edges = (IsTopEdgeDrawn() ? TopEdge : 0) | (IsBottomEdgeDrawn() ? BottomEdge : 0);
    return isBox ? stream.WriteByte(edges) : 0;
  });
}

}  // namespace vr
