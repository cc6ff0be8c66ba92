// Fills the frame of a subreport that is shown in its place: with one page of it, which stays here.
#pragma once
#include "output/formatting/page_builder.h"

namespace vr {

struct SubreportFrame {
  Size size;
  FurtherSheets further;    // for grids that are wider
  bool lastChance = false;  // The next frame has no more room: what does not fit is cut.
  FormatMode mode = FormatMode::Output;
  bool placeholders = false;
  bool afterCancel = false;        // the page around it is still made
  Ref<FLVariableValueSet> shared;  // the values of shared variables by now
};

class PFSubreportPageBuilder : public PFPageBuilder {
 public:
  // Formulas must see the report around it already: see RDReportFormulaInterface::WithinReport.
  PFSubreportPageBuilder(PFReportFormatter& own, PFReportFormatter& around, QMDrawContext& measuring);

  ErrorCode FormatSubreportPage(PFPageState& start, const SubreportFrame&);
  const Ref<PFFormattedPage>& GetPage() const { return finished_; }       // null after a cancel
  const Ref<PFPageState>& GetNextState() const { return continuation_; }  // null after the last page
  bool WasCancelled() const { return cancelled_; }

 private:
  Ref<PFFormattedPage> NewPage() override;
  ErrorCode SetupReaderForPage() override;
  const FLVariableValueSet* GetFirstPageMarker() const override { return nullptr; }
  bool CanKeepTogether(uint32_t mark) const override;
  ErrorCode AddPageState(Ref<PFPageState> next) override;
  void FinishPage() override { finished_ = page_; }

  const bool countIsKnown_;
  bool lastChance_ = false;
  Ref<FLVariableValueSet> shared_;  // with which the page begins
  Ref<PFFormattedPage> finished_;
  Ref<PFPageState> continuation_;
};

}  // namespace vr
