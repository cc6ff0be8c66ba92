// A report's pages for those who show them. All that it asks of the report goes through the interfaces for
// viewers, so the report may lie anywhere. What fails throws a Failure.
//
//   PageSource source(report.get());
//   PageContent second = source.GetPage({}, 2);
#pragma once
#include <optional>

#include "client/handle.h"
#include "model/IVantrelViewerSink.h"
#include "output/content/group_tree_api.h"
#include "output/content/page_reader_api.h"

namespace vr::client {

// A part of the report that has pages of its own, by its texts (output/content/view_names_api.h).
struct ReportViewName {
  std::string group;      // empty for all groups
  std::string subreport;  // empty for the main report
  bool operator==(const ReportViewName&) const = default;
};

struct OpenableView {
  ReportViewName name;
  std::string title;
};

OpenableView ViewOf(const TreeGroup&);  // one of the main report

class PageSource {
 public:
  // Nobody is asked for parameters whose values a ParameterValueInfos brings, until a refresh.
  explicit PageSource(IUnknown* report, Value parameterValues = {});
  ~PageSource();
  PageSource(const PageSource&) = delete;

  std::string GetTitle() const;
  std::string GetReadingMoment()
      const;                   // "12/29/2026, 9:46 PM" in the user's form; empty: no records are there
  bool HasAllRecords() const;  // False: they are still being read, or that was cancelled.
  PageContent GetPage(const ReportViewName&, int32_t number);  // beyond the end: the last one
  GroupTree GetGroupTree(const ReportViewName&);
  int32_t GetLastPageNumber(const ReportViewName&);                            // 0: it was cancelled
  int32_t FindGroup(const ReportViewName&, const std::vector<int32_t>& path);  // 0: there is none
  // The next page that has the text, that page included; 0: there is none.
  int32_t FindText(const ReportViewName&, const std::string& text, int32_t fromPage);
  // What a double click opens: the subreport or the group that stands at the place, or the group of a chart's
  // bar or a map's region. Nothing where there is none, and for the group that the view shows already.
  std::optional<OpenableView> GetViewAt(const ReportViewName& shown, const PageContent&, Point);
  // The same without a question to the report: any place of a chart or map may have such a group. Only the
  // caller knows of groups where the page has nothing but the chart.
  static bool MayOpenAt(const ReportViewName& shown, const PageContent&, Point, bool hasGroups = false);
  void Refresh();  // reads the records again, and asks for the parameters' values

  // Print and Export ask the user how. The main report and its groups can be printed, but no subreport by
  // itself.
  static bool CanPrint(const ReportViewName& view) { return view.subreport.empty(); }
  void Print(const ReportViewName&, HWND parent);
  void Export(const ReportViewName&, HWND parent);

 private:
  class Sink;
  template <class I>
  ComPtr<I> part() const;
  template <class Request>
  Variant ask(const ReportViewName&, Request);
  std::string titleOfSubreport(const PageObject&) const;
  std::vector<int32_t> drill(const ReportViewName&, uint32_t page, PageObject::Kind chartOrMap, Point);

  const ComPtr<IUnknown> report_;
  Value values_;
  const ComPtr<IVantrelViewerSink> sink_;
  uint32_t cookie_ = 0;
};

// Where the header of a group stands. Nothing if the page lacks it.
std::optional<Rect> PlaceOfGroup(const PageContent&, const std::vector<int32_t>& path);

// The hyperlink of the topmost object at the place that has one, or empty. So too the tip of its author.
std::string LinkAt(const PageSheet&, Point);
std::string ToolTipAt(const PageSheet&, Point);

}  // namespace vr::client
