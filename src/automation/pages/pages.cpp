/*
 * Counts the pages of a view, hands out single ones and renders them as EPF or HTML. CMPages has
 * the job reach a page before it makes a CMPage for it. A page holds only its generator and its
 * number, and asks the job anew in each call, with the generator's view.
 */
#include "automation/pages/pages.h"

#include "automation/report/job.h"
#include "platform/base/enum_value.h"

namespace vr {
namespace {

int32_t lastPageOf(const CMPageGenerator& generator, const GUID& iid) {
  uint32_t last = 0;
  // A failure ends the call here, so callers get a plain number and have no status to check.
  refuse(jobOf(generator).GetLastPageNumber(generator.view(), /*selection=*/"", last, iid));
  return int32_t(last);
}

}  // namespace

// ---- One page

CMPage::CMPage(CMPageGenerator& generator, int32_t number)
    : Faces(*generator.document()), generator_(keep(generator)), number_(number) {}

bool CMPage::IsLastPage(Idle) const {
  return lastPageOf(*generator_, IPage::iid) == number_;
}

Result<bool> CMPage::IsMissingTotalPageCount(Idle) const {
  // A VARIANT_BOOL that is true is -1, not 1, hence the comparison with VARIANT_FALSE below.
  int16_t missing = VARIANT_FALSE;
  const HRESULT status =
      jobOf(*this).IsMissingTotalPageCount(generator_->view(), uint32_t(number_), missing, IPage::iid);
  if (failed(status)) return status;
  return missing != VARIANT_FALSE;
}

Result<Variant> CMPage::RenderEPF(Idle, VRRenderResultType) {
  PrintExportJob& job = jobOf(*this);
  job.SetValueFormatOptions(vrAllowComplexFieldFormatting);
  Variant bytes;
  const HRESULT status =
      job.RenderEPF(generator_->view(), /*selection=*/"", uint32_t(number_), &bytes, IPage::iid);
  if (failed(status)) return status;
  return bytes;
}

Result<Variant> CMPage::RenderHTML(Idle, bool links, VRHTMLPageStyle style, VRHTMLToolbarStyle toolbar,
                                   const std::string& baseUrl, VRRenderResultType type) {
  constexpr int32_t kAllTools = vrToolbarRefreshButton | vrToolbarSearchBox;
  if (!isKnownValue(style)) return E_INVALIDARG;
  // The tools are flags that can be combined, so the range ends at both together.
  if (toolbar < vrToolbarRefreshButton || toolbar > kAllTools) return E_INVALIDARG;
  const ViewContext& view = generator_->view();
  PrintExportJob& job = jobOf(*this);
  const PFOptionTable ofReport = PageOptionsFor(job.pageOptions);
  job.pageOptions = ofReport;
  // A viewer fetches later what a page has left out, but a browser never asks again.
  job.SetPlaceHolderOptions(job.GetPlaceHolderOptions() & ~uint32_t(vrAllowPlaceHolders));
  std::string page;
  const HRESULT status = job.RenderPageToFile(view, uint32_t(number_), page, IPage::iid);
  // Comes before the status is looked at, so that the job gets its placeholder option back after a
  // failed render too.
  job.pageOptions = ofReport;
  if (failed(status)) return status;
  PageExportTranslator& translator = generator_->translator();
  // The lambda borrows local variables, so it must not be kept beyond this call. The page's text
  // is moved away and can't be used afterwards.
  return ToHtml(translator, std::move(page), type, [&](const std::string& from, const std::string& to) {
    return translator.ConvertPage({from, to, baseUrl, links}, view.groupPath, style, toolbar);
  });
}

// ---- All of them

CMPages::CMPages(CMPageGenerator& generator)
    : Collection(*generator.document()), generator_(keep(generator)) {}

int32_t CMPages::Count() const {
  return lastPageOf(*generator_, IPages::iid);
}

Result<Kept<CMPage>> CMPages::Item(Idle, int32_t number) {
  // Must come before the cast, which would make a huge page number of a negative one.
  if (number < 1) return DISP_E_BADINDEX;
  uint32_t reached = uint32_t(number);
  const HRESULT status = jobOf(*this).GetPage(generator_->view(), reached, IPages::iid);
  if (failed(status)) return status;
  // The job changes reached to the page it got to. If 9 is asked for and it stops at 5, the two
  // differ and the index is refused.
  if (reached != uint32_t(number)) return DISP_E_BADINDEX;
  return makeKept<CMPage>(*generator_, number);
}

}  // namespace vr
