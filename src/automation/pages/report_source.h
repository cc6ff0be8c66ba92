// How viewers get pages and find places. Each request names a sink by its cookie, and runs to its end:
//
//   RequestStarted, TakeResult with the result or the failure, RequestFinished
//
// The request itself then answers S_OK. Without such a sink it is carried out too. model/viewer.vri lists the
// results.
#pragma once
#include "automation/pages/viewer_request.h"
#include "served/IVantrelReportReading.h"
#include "served/IVantrelReportSource.h"
#include "served/IVantrelReportSourceEx.h"
#include "served/IVantrelReportSourceEx2.h"
#include "served/IVantrelReportTitle.h"

namespace vr {

class PrintExportJob;

class ReportSource : public Faces<ReportSource, ViewerBody, IVantrelReportSource, IVantrelReportSourceEx,
                                  IVantrelReportSourceEx2, IVantrelReportTitle, IVantrelReportReading> {
  // Of each request: `view` is the path of a group ("2-1"), `subreport` says which subreport of that view is
  // meant (view_text.h), and `selection` narrows the records. Texts without a name are reserved.
  using Text = const std::string&;
  using Reserved = const VARIANT&;

 public:
  ReportSource(RDReportDocument& report, CConnectionPoint& sinks) : Faces(report), sinks_(sinks) {}

  // The last argument may be a VRValueFormatType. Without it, fields keep their paragraphs.
  Status GetPage(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&, int32_t page,
                 const VARIANT& valueFormat);
  // The group tree of the view; the numbers are those of RenderedView::RenderTotallerETF.
  Status GetTotaller(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&,
                     int32_t firstChild, int16_t levels, const VARIANT& mostGroups);
  Status GetLastPageNumber(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&,
                           Reserved);
  Status FindGroup(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&, Text group,
                   Reserved);
  // `instance` is not read, nor is the `section` of Search.
  Status FindText(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&, int32_t page,
                  int32_t instance, Text text, VRSearchDirection, Reserved);
  Status DrillGraph(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&,
                    int32_t page, int32_t x, int32_t y, Text, Reserved, Reserved);
  Status DrillMap(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo& prompting,
                  int32_t page, int32_t x, int32_t y, Text text, Reserved first, Reserved second) {
    return DrillGraph(sink, view, subreport, selection, prompting, page, x, y, text, first, second);
  }
  Status Search(int32_t sink, Text view, Text subreport, Text selection, const PromptingInfo&, int32_t page,
                int32_t section, Text formula, Text, Reserved);

  Status Export(int32_t, Text, Text, Text, Reserved, Reserved, Reserved) { return E_NOTIMPL; }
  Status GetExportFormats(int32_t) { return E_NOTIMPL; }
  Status Refresh(int32_t sink, const PromptingInfo&);  // Reads the records again; the result is page 1.
  void Cancel(int32_t sink);
  void Update(int32_t sink);  // The pages are formatted anew, but for those of subreports.

  void UseValues(const PromptingInfo& given) { given.Apply(*document()); }
  std::string GetTitle() const;
  std::string GetReadingMoment() const;  // Records of subreports may be younger.
  bool HasAllRecords() const;

 private:
  enum class Kind : int32_t { Content = 1, Position, DrillDown, Failure, Found };
  using Work = std::function<HRESULT(PrintExportJob&, Variant& result)>;
  Status run(int32_t sink, const PromptingInfo&, Kind, const Work&);
  using Find = std::function<HRESULT(PrintExportJob&, uint32_t& page)>;
  Status find(int32_t sink, const PromptingInfo&, Kind, const Find&);
  template <class Call>
  void tell(int32_t sink, Call);

  CConnectionPoint& sinks_;
};

}  // namespace vr
