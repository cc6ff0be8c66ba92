/*
 * Works out how many labels fit across and down the paper, by dividing the room between the
 * margins by the step from one label to the next. Counting down, the printed sections outside the
 * details can take their share of the room first. Sums are made in 64 bits, so that large lengths
 * do not overflow.
 */
#include "designer/controls/label_count.h"

#include <algorithm>

#include "framework/print/page_margins.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/bands/section_layout.h"
#include "report/definition/report_definition.h"

namespace vr {

static Size labelPaperOf(const RDReportDefinition& report) {
  Printer* printer = report.GetPrinter();
  return printer ? printer->GetPaperSize() : Size{};
}

// There is no gap behind the last label.
static int32_t labelsWithin(int64_t room, int32_t label, int32_t gap) {
  if (!label) return 1;
  // One gap is added to the room to make up for the missing last one: labels of 3000 with gaps of
  // 200 fit (9400 + 200) / 3200 = 3 times into 9400.
  const int64_t step = int64_t(label) + gap;
  return step > 0 ? int32_t(std::clamp<int64_t>((room + gap) / step, 0, INT32_MAX)) : 0;
}

int32_t CountLabelsAcross(const RDReportDefinition& report, const PageMargins& margins,
                          const SectionLayoutRecord& label) {
  int64_t room = int64_t(labelPaperOf(report).cx) - margins.left - margins.right;
  return labelsWithin(room, label.width, label.horizontalGap);
}

int32_t CountLabelsDown(const RDReportDefinition& report, const PageMargins& margins,
                        const SectionLayoutRecord& label, bool withoutPageSections) {
  int64_t room = int64_t(labelPaperOf(report).cy) - margins.top - margins.bottom;
  if (!withoutPageSections) room -= PageSectionsHeight(report);
  return labelsWithin(room, label.height, label.verticalGap);
}

int32_t PageSectionsHeight(const RDReportDefinition& report) {
  // Asked of the section and of its area, as either can keep it from being printed.
  auto isPrinted = [](const RDSectionOptions& options) {
    return !options->suppress && !options->hideForDrillDown;
  };
  int64_t height = 0;
  for (const RDSection* section : report.GetSections())
    if (section->GetAreaKind() != AreaKind::Detail && isPrinted(section->GetSectionOptions()) &&
        isPrinted(section->GetArea()->GetOptions()))
      height += section->GetHeight();
  return int32_t(std::min<int64_t>(height, INT32_MAX));
}

}  // namespace vr
