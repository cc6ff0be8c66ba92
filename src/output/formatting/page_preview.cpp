// The picture of the first page that a report file keeps for file dialogs. Its bytes, the low ones first:
//
//   FFFFFFFF   4   a format of the system's clipboard follows
//   3          4   a metafile picture
//   8          2   it scales freely
//   width      2   hundredths of a millimetre, or larger units
//   height     2   the same
//   0          2
//   the metafile, in the old format
#include "framework/document/summary_info.h"
#include "framework/print/printer.h"
#include "output/formatting/formatted_page.h"
#include "platform/base/units.h"
#include "platform/draw/old_metafile.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr uint32_t kSystemFormat = 0xFFFFFFFF, kMetafilePicture = 3;
constexpr uint16_t kReduction = 2;     // it is drawn at 50 %
constexpr int kMostDotsPerInch = 150;  // of paper: more than file dialogs show, and photos stay small

void append(std::string& to, uint32_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) to += char(value >> 8 * i);
}

// A page that is too large for the words keeps its shape.
std::string clipboardBlock(const Metafile& picture, Size frame) {
  const int32_t longest = std::max({frame.cx, frame.cy, int32_t(INT16_MAX)});
  std::string block;
  append(block, kSystemFormat, 4);
  append(block, kMetafilePicture, 4);
  for (int32_t word : {int32_t(MM_ANISOTROPIC), MulDiv(frame.cx, INT16_MAX, longest),
                       MulDiv(frame.cy, INT16_MAX, longest), 0})
    append(block, uint32_t(word), 2);
  return block + writeOldMetafile(picture, kMostDotsPerInch);
}

}  // namespace

void PFFormattedPage::MakePreviewPicture() {
  RDReportDefinition& report = report_->GetDefinition();
  RDReportDocument* document = report.GetDocument();
  SummaryInfo* summary = document ? document->GetSummaryInfo() : nullptr;
  Printer* printer = report.GetPrinter();
  if (!summary) return;
  if (!document->savePreview || !printer) return summary->SetThumbnail({});

  PageMargins margins;
  report.GetPageMargins(margins);
  Size paper = printer->GetPaperSize();
  const int32_t printable = paper.cx - margins.left - margins.right;
  if (printable > 0) paper.cx += std::max(WidenToGrids() - 1, 0) / printable * printable;
  const Size frame{MulDiv(paper.cx, kHundredthsPerInch, kTwipsPerInch),
                   MulDiv(paper.cy, kHundredthsPerInch, kTwipsPerInch)};

  MetafileRecorder recorder(frame, {}, kTwipsPerInch);
  {
    CDC& dc = recorder.dc();
    dc.SetMapMode(MM_ANISOTROPIC);  // so that the reduced page fills the frame
    dc.SetWindowExt({1, 1});
    dc.SetViewportExt({kReduction, kReduction});
    dc.SetBkOpaque(false);
    QMDrawContext context(dc, 1, kReduction);
    context.SetReferenceContext(&printer->GetDrawContext());
    Draw(context, {margins.left, margins.top});
  }
  summary->SetThumbnail(clipboardBlock(recorder.finish(), frame));
}

}  // namespace vr
