// Stands between one run of the print job and the formatter of its data source and parameters.
#pragma once
#include "framework/base/progress_listener.h"
#include "output/formatting/page_builder.h"

namespace vr {

class OutputTarget : public QMObject {
 public:
  OutputTarget(RDReportDocument& document, DSDataSourceBase& source, DSReportParameters& parameters)
      : document_(document), source_(&source), parameters_(&parameters) {}

  DSDataSourceBase* GetDataSource() const { return source_.get(); }  // null once that is deleted
  void SetProgressListener(ProgressListener listener) { listener_ = std::move(listener); }

  bool promptForParameters = false;  // The user may be asked for values that are missing.

  virtual void Cancel(bool) { cancelled_ = true; }
  virtual bool IsCancelled() const { return cancelled_; }
  virtual uint32_t GetRecordsPrinted() const { return 0; }
  virtual uint32_t GetPageCountSoFar() const { return 0; }

 protected:
  RDReportDocument& document_;
  DataSourceUse source_;
  Ref<DSReportParameters> parameters_;
  ProgressListener listener_;  // If null, no progress is shown.
  bool cancelled_ = false;
};

// Pages are laid out for the paper of the report's printer; the report must have one.
class PageOutputTarget : public OutputTarget, private PFPageObserver {
 public:
  static constexpr uint32_t kLastPage = UINT32_MAX;
  using OutputTarget::OutputTarget;

  void Cancel(bool) override;
  bool IsCancelled() const override;  // Also true if its data source was cancelled.
  uint32_t GetRecordsPrinted() const override;
  uint32_t GetPageCountSoFar() const override;

  // A number beyond the end becomes that of the last page. The page is null if the report has none, or was
  // cancelled.
  virtual ErrorCode FormatPage(uint32_t& number, QMDrawContext& measuring, Ref<PFFormattedPage>&);
  // Formats to the end, if the report shows how many pages it has. See PFPageBuilder::FormatAllPages.
  ErrorCode FormatAllPages(QMDrawContext& measuring, bool& statesChanged, uint32_t maxPages = 0,
                           const PFPageBuilder::StopTest& = {});

  bool reuseDeferredPages = false, progressive = false;

 protected:
  PFReportFormatter* findFormatter() const;
  PageMargins margins() const;
  Size paperSize() const;

 private:
  template <class Work>
  ErrorCode withBuilder(QMDrawContext& measuring, Work);
  void OnPageFormatted(uint32_t page, bool last) override;
  DSReadProgressListener* GetReadListener() override { return listener_.get(); }
};

}  // namespace vr
