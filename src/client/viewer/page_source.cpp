/*
 * Gets pages, group trees and search results from a report through its viewer interfaces, and
 * finds out what can be opened at a place on a page. A request goes out through ask() with the
 * cookie of the sink that the constructor connected; the report puts its answer into that sink,
 * and ask() hands it out or throws the failure. Pages and trees arrive as bytes and are decoded
 * here. The later functions work on a decoded page: GetViewAt may send further requests for charts
 * and maps, while MayOpenAt and the lookups of links and tips use the page alone.
 */
#include "client/viewer/page_source.h"

#include <client/Report.h>
#include <client/SubreportObject.h>

#include <algorithm>

#include "errors.h"
#include "framework/base/text.h"
#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "model/IVantrelReportReading.h"
#include "model/IVantrelReportSourceEx2.h"
#include "model/IVantrelReportTitle.h"
#include "model/IVantrelViewerOutput.h"
#include "model/IVantrelViewerSink.h"
#include "model/IVantrelViewerWindowOutput.h"
#include "model/enums.h"
#include "output/content/view_names_api.h"
#include "platform/com/connection.h"
#include "platform/com/safe_array.h"

namespace vr::client {

// Keeps the result of the latest request. Requests that are made while another one runs end before it.
class PageSource::Sink : public Parts<CCmdTarget, IVantrelViewerSink> {
 public:
  Variant value;
  std::optional<Failure> failure;

  HRESULT RequestStarted(int32_t) override { return S_OK; }
  HRESULT RequestFinished(int32_t, int32_t) override { return S_OK; }
  // Both former results are dropped first, so that an old failure cannot be taken for the outcome
  // of this request. A failure brings its status in `first` and perhaps a text in `second`; any
  // other kind brings its value in `first`.
  HRESULT TakeResult(VARIANT kind, VARIANT first, VARIANT second) override {
    constexpr int32_t kFailure = 4;  // model/viewer.vri lists the kinds of results.
    value = Variant();
    failure.reset();
    if (kind.lVal == kFailure)
      failure.emplace(HRESULT(first.lVal), second.vt == VT_BSTR ? textOf(second.bstrVal) : "");
    else
      value = Variant(first);
    return S_OK;
  }
};

static std::string bytesIn(const VARIANT& result) {
  // An array without elements has the upper bound -1, which gives 0 bytes.
  int32_t last = -1;
  void* data = nullptr;
  // Tested before `parray` is touched, which means something only for an array.
  if (result.vt != (VT_ARRAY | VT_UI1)) throw Failure(E_FAIL, TakeDescription(E_FAIL));
  check(SafeArrayGetUBound(result.parray, 1, &last));
  check(SafeArrayAccessData(result.parray, &data));
  // Copied, so the result no longer depends on the array or its lock.
  std::string bytes(static_cast<const char*>(data), size_t(last + 1));
  check(SafeArrayUnaccessData(result.parray));
  return bytes;
}

// Turns the error code of a decoder into a status, so that bad content throws like a failed call.
static void checkContent(ErrorCode failure) {
  check(ErrorCodeToHResult(IVantrelReportSourceEx2::iid, failure));
}

PageSource::PageSource(IUnknown* report, Value parameterValues)
    : report_(report), values_(std::move(parameterValues)), sink_(new Sink) {
  // The cookie names this sink in the later requests and ends the connection in the destructor.
  check(advise(report, IVantrelViewerSink::iid, sink_.get(), &cookie_));
}

PageSource::~PageSource() {
  // A failure is ignored, as a destructor must not throw.
  static_cast<void>(unadvise(report_.get(), IVantrelViewerSink::iid, cookie_));
}

// Asks for the interface at each use. A report that lacks one therefore fails only in the methods
// that need it.
template <class I>
ComPtr<I> PageSource::part() const {
  ComPtr<I> found;
  check(report_->QueryInterface(I::iid, found.outVoid()));
  return found;
}

// Sends a request, which the report answers through the sink before the call returns. What follows the
// subreport in a request is a selection formula: null, as the viewer selects nothing.
template <class Request>
Variant PageSource::ask(const ReportViewName& view, Request request) {
  const ComPtr<IVantrelReportSourceEx2> source = part<IVantrelReportSourceEx2>();
  // A call that fails outright throws here, before the sink is read, which may still hold an older
  // result. The temporary strings live until the call has returned.
  check(request(*source, int32_t(cookie_), Bstr(view.group).get(), Bstr(view.subreport).get()));
  Sink& sink = static_cast<Sink&>(*sink_);
  if (sink.failure) throw Failure(*sink.failure);
  // Moves the value out, so a large page is not kept in the sink as well.
  return std::move(sink.value);
}

static const Variant kNone;  // for reserved arguments, and limits that are not wanted

std::string PageSource::GetTitle() const {
  Bstr title;
  check(part<IVantrelReportTitle>()->GetTitle(title.out()));
  return title.text();
}

std::string PageSource::GetReadingMoment() const {
  Bstr moment;
  check(part<IVantrelReportReading>()->GetReadingMoment(moment.out()));
  return moment.text();
}

bool PageSource::HasAllRecords() const {
  VARIANT_BOOL has = VARIANT_FALSE;
  check(part<IVantrelReportReading>()->HasAllRecords(&has));
  return has;
}

PageContent PageSource::GetPage(const ReportViewName& view, int32_t number) {
  const Variant format(int32_t(vrAllowComplexFieldFormatting | kExactPictures));
  const Variant bytes = ask(view, [&](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
    return source.GetPage(cookie, group, subreport, nullptr, values_, number, format);
  });
  PageContent page;
  // Two failures are possible: ask() throws if the report refuses the page, and this if its bytes
  // cannot be read.
  checkContent(readPage(bytesIn(bytes), page));
  return page;
}

// The whole tree of the view, from the first group and with all levels. Like a page, it comes as
// bytes.
GroupTree PageSource::GetGroupTree(const ReportViewName& view) {
  constexpr int32_t kFromFirst = 1;
  constexpr int16_t kAllLevels = 0;
  const Variant bytes = ask(view, [&](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
    return source.GetTotaller(cookie, group, subreport, nullptr, values_, kFromFirst, kAllLevels, kNone);
  });
  GroupTree tree;
  checkContent(ReadGroupTree(bytesIn(bytes), tree));
  return tree;
}

int32_t PageSource::GetLastPageNumber(const ReportViewName& view) {
  return ask(view,
             [this](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
               return source.GetLastPageNumber(cookie, group, subreport, nullptr, values_, kNone);
             })
      .lVal;
}

// Gives the page on which the group stands. The path goes out as text, in the same form that names
// a group in a view.
int32_t PageSource::FindGroup(const ReportViewName& view, const std::vector<int32_t>& path) {
  return ask(view,
             [&](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
               return source.FindGroup(cookie, group, subreport, nullptr, values_, Bstr(pathText(path)).get(),
                                       kNone);
             })
      .lVal;
}

// The 0 behind the page is an argument that no report heeds.
int32_t PageSource::FindText(const ReportViewName& view, const std::string& text, int32_t fromPage) try {
  return ask(view,
             [&](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
               return source.FindText(cookie, group, subreport, nullptr, values_, fromPage, 0,
                                      Bstr(text).get(), vrForward, kNone);
             })
      .lVal;
} catch (const Failure& failure) {
  // A text that does not occur is an answer, not an error: the caller gets 0 as the page. Other
  // failures pass on.
  if (failure.status == automationStatus(error::textNotFound)) return 0;
  throw;
}

void PageSource::Refresh() {
  static_cast<void>(
      ask({}, [](auto& source, int32_t cookie, BSTR, BSTR) { return source.Refresh(cookie, kNone); }));
  // Reached only if the refresh succeeded; after a failure the old values stay in use.
  values_ = {};  // The user's hold from now on.
}

void PageSource::Print(const ReportViewName& view, HWND parent) {
  if (!CanPrint(view)) check(E_NOTIMPL);
  // The report has those of the last request, which may have been another viewer's.
  check(part<IVantrelReportReading>()->UseValues(values_));
  const ComPtr<IVantrelViewerOutput> output = part<IVantrelViewerOutput>();
  // The parent is set before the output starts, since its dialog belongs to that window.
  check(output->SetDialogParentWindow(int32_t(parent)));
  check(output->Output(Bstr(view.group).get()));
}

void PageSource::Export(const ReportViewName& view, HWND parent) {
  if (!CanPrint(view)) check(E_NOTIMPL);
  // The values go along with the call, so UseValues is not needed as it is in Print.
  check(part<IVantrelViewerWindowOutput>()->OutputToWindow(Bstr(view.group).get(), values_, int32_t(parent)));
}

// ---- Groups and subreports as views

std::vector<int32_t> PageSource::drill(const ReportViewName& view, uint32_t page, PageObject::Kind kind,
                                       Point place) try {
  const Variant path = ask(view, [&](auto& source, int32_t cookie, BSTR group, BSTR subreport) {
    // Both requests take the same arguments, so a pointer to the method chooses between them.
    const auto request = kind == PageObject::Kind::Map ? &IVantrelReportSourceEx2::DrillMap
                                                       : &IVantrelReportSourceEx2::DrillGraph;
    return (source.*request)(cookie, group, subreport, nullptr, values_, int32_t(page), place.x, place.y,
                             nullptr, kNone, kNone);
  });
  QMArray<int32_t> numbers;
  // No group at the place can show itself in two ways, as an empty result or as the failure caught
  // below. Both give an empty path.
  if (path.vt != VT_EMPTY) check(VariantToSafeArray(path, numbers));
  return {numbers.begin(), numbers.end()};
} catch (const Failure& failure) {
  if (failure.status == automationStatus(error::noDetailData)) return {};
  throw;
}

// Prefers the title on the object, then the name of the subreport in the report's design, found by
// the name of the object. If neither is there, the object's own name serves.
std::string PageSource::titleOfSubreport(const PageObject& shown) const {
  if (!shown.titleOfTab.empty()) return shown.titleOfTab;
  const Report report(part<IReport>());
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects())
      if (const auto subreport = object.as<SubreportObject>(); subreport && subreport.Name() == shown.name)
        return subreport.SubreportName();
  return shown.name;
}

OpenableView ViewOf(const TreeGroup& group) {
  return {{.group = pathText(group.path)}, group.name};
}

static bool isSubreport(const PageObject& object) {
  return object.kind == PageObject::Kind::Subreport || object.kind == PageObject::Kind::LinkToSubreport;
}

// One without records hides nothing of what lies below it.
static bool isBlank(const PageObject& object) {
  // A link to a subreport is not blank in this sense. A subreport without any sheet is, since
  // `all_of` holds for an empty list.
  return object.kind == PageObject::Kind::Subreport &&
         std::ranges::all_of(object.subreport, [](const PageSheet& sheet) {
           return sheet.boxes.empty() && sheet.lines.empty() &&
                  std::ranges::all_of(sheet.sections,
                                      [](const PageSection& section) { return section.objects.empty(); });
         });
}

static bool hasRegions(const PageObject& object) {
  return object.kind == PageObject::Kind::Chart || object.kind == PageObject::Kind::Map;
}

// The group whose header or footer this is, unless it is what the view shows.
static std::optional<OpenableView> groupOf(const PageSection& section, const PageContent& page,
                                           const ReportViewName& shown) {
  // A section of no group may have a negative number. As a size_t that is huge, so this one test
  // covers both ends of the range.
  if (size_t(section.group) >= page.groups.size()) return {};
  const PageGroup& group = page.groups[size_t(section.group)];
  const ReportViewName name{pathText(group.path), shown.subreport};
  return name != shown ? std::optional(OpenableView{name, group.name}) : std::nullopt;
}

// Goes from the last section and object to the first, so that what lies on top is found first. A
// subreport with content wins at once; a chart or map is asked for the group at the place; any
// other object leads to the group of its section. Blank room is remembered, and used only if
// nothing better follows.
std::optional<OpenableView> PageSource::GetViewAt(const ReportViewName& shown, const PageContent& page,
                                                  Point place) {
  std::optional<OpenableView> blank;  // has only blank room there: what shows something below comes first
  for (auto section = page.sections.rbegin(); section != page.sections.rend(); ++section) {
    bool hasObject = false;
    for (auto object = section->objects.rbegin(); object != section->objects.rend(); ++object) {
      if (!object->rect.contains(place)) continue;
      // A view's text names only the groups of the main report around it.
      if (isSubreport(*object) && shown.subreport.empty()) {
        const OpenableView subreport{
            {.subreport = subreportText(object->name, shown.group, page.number, object->rect.topLeft())},
            titleOfSubreport(*object)};
        if (!isBlank(*object)) return subreport;
        if (!blank) blank = subreport;
        // Goes on without setting `hasObject`: a blank subreport must not make its section count
        // as having something there.
        continue;
      }
      // Within the view of a subreport, a nested one comes here as well and counts as an ordinary
      // object that leads to its section's group.
      hasObject = true;
      if (!hasRegions(*object)) continue;
      const std::vector<int32_t> path = drill(shown, page.number, object->kind, place);
      const ReportViewName name{pathText(path), shown.subreport};
      // Where the chart names no group, or just the one in view, the search goes on to what lies
      // beneath.
      if (path.empty() || name == shown) continue;
      // The path counts from the top of the report or subreport, so the tree is fetched without
      // the group in view. It is needed only for the name, and the path's text stands in if the
      // group is not in it.
      const GroupTree tree = GetGroupTree({.subreport = shown.subreport});
      const auto group = std::ranges::find(tree.groups, path, &TreeGroup::path);
      return OpenableView{name, group == tree.groups.end() ? name.group : group->name};
    }
    if (!section->rect.contains(place)) continue;
    const std::optional<OpenableView> group = groupOf(*section, page, shown);
    // The group counts at once only if some object is at the place. Otherwise it is kept as blank
    // room, unless something above was kept already.
    if (hasObject && group) return group;
    if (!blank) blank = group;
  }
  return blank;
}

// A quick answer that sends no request. It can be true where GetViewAt finds nothing: a chart
// counts over its whole rectangle as soon as there are groups, though the place may belong to
// none.
bool PageSource::MayOpenAt(const ReportViewName& shown, const PageContent& page, Point place,
                           bool hasGroups) {
  hasGroups |= !page.groups.empty();
  return std::ranges::any_of(page.sections, [&](const PageSection& section) {
    return (section.rect.contains(place) && groupOf(section, page, shown)) ||
           std::ranges::any_of(section.objects, [&](const PageObject& object) {
             const bool opens =
                 isSubreport(object) ? shown.subreport.empty() : hasRegions(object) && hasGroups;
             return opens && object.rect.contains(place);
           });
  });
}

// ---- Places on a page

std::optional<Rect> PlaceOfGroup(const PageContent& page, const std::vector<int32_t>& path) {
  // The first header with this path decides, if the page has several. Without one the result is
  // empty.
  for (const PageSection& section : page.sections)
    if (section.kind == PageSection::GroupHeader && size_t(section.group) < page.groups.size() &&
        std::ranges::equal(page.groups[size_t(section.group)].path, path))
      return section.rect;
  return {};
}

// Finds the topmost text at the place; `text` says which member to read. A subreport is searched
// before its own object's text is taken, so the innermost one wins. Objects without a text let
// those beneath them answer.
static std::string textAt(const PageSheet& page, Point place, std::string PageObject::*text) {
  for (auto section = page.sections.rbegin(); section != page.sections.rend(); ++section)
    for (auto object = section->objects.rbegin(); object != section->objects.rend(); ++object) {
      // A hidden object is passed over together with its subreports.
      if (!object->shown || !object->rect.contains(place)) continue;
      for (const PageSheet& subreport : object->subreport)
        if (std::string found = textAt(subreport, place, text); !found.empty()) return found;
      if (!((*object).*text).empty()) return (*object).*text;
    }
  return {};
}

std::string LinkAt(const PageSheet& page, Point place) {
  return textAt(page, place, &PageObject::link);
}

std::string ToolTipAt(const PageSheet& page, Point place) {
  return textAt(page, place, &PageObject::toolTip);
}

}  // namespace vr::client
