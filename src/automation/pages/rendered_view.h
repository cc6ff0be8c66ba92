// What a page engine and a page generator share: the group tree of their view.
#pragma once
#include "automation/pages/view_text.h"
#include "model/enums.h"
#include "output/print/print_export_job.h"

namespace vr {

class PageExportTranslator;

// Another owner of an object that its clients and others hold.
template <class T>
Kept<T> keep(T& object) {
  object.Keep();
  return Kept<T>(&object);
}

// The report's options for pages. Where no program has chosen value formats, formatted texts keep their
// looks.
PFOptionTable PageOptionsFor(const PFOptionTable& chosen);

class RenderedView : public ServedWrapper {
 public:
  explicit RenderedView(RDReportDocument& report) : ServedWrapper(report) {}
  virtual const ViewContext& view() const = 0;

  // The tree below the group of the first argument, as the job writes it: always an array of bytes.
  // PrintExportJob::GroupTreeRequest says what the numbers choose of it.
  Result<Variant> RenderTotallerETF(Idle, const GroupPathArgument& root, int32_t firstChild, int16_t levels,
                                    const VARIANT& mostGroups, VRRenderResultType);
  // Renders the group tree for a browser, with the branch of one group open.
  Result<Variant> RenderTotallerHTML(Idle, const GroupPathArgument& root, int32_t firstChild, int16_t levels,
                                     const VARIANT& mostGroups, const GroupPathArgument& open, bool links,
                                     const std::string& baseUrl, VRRenderResultType);

 protected:
  virtual PageExportTranslator& translator() const = 0;
};

// Turns what the job has written into a document for browsers, and removes the file. E_NOTIMPL for any other
// result than an array of bytes.
using HtmlConversion = std::function<HRESULT(const std::string& from, const std::string& to)>;
Result<Variant> ToHtml(PageExportTranslator&, std::string path, VRRenderResultType, const HtmlConversion&);

}  // namespace vr
