// The pages of one view. Nothing is formatted before a page is asked for, and the job keeps what was.
#pragma once
#include "automation/pages/page_generator.h"
#include "automation/served/collection.h"
#include "served/IPage.h"
#include "served/IPages.h"

namespace vr {

class CMPage : public Faces<CMPage, ServedWrapper, IPage> {
 public:
  CMPage(CMPageGenerator&, int32_t number);

  CMPageGenerator* Parent() const { return generator_.get(); }
  int32_t PageNumber() const { return number_; }
  bool IsLastPage(Idle) const;
  Result<bool> IsMissingTotalPageCount(Idle) const;
  // The page as the page reader takes it. Fields keep their paragraphs from now on, in all pages of the
  // report.
  Result<Variant> RenderEPF(Idle, VRRenderResultType);
  Result<Variant> RenderHTML(Idle, bool links, VRHTMLPageStyle, VRHTMLToolbarStyle,
                             const std::string& baseUrl, VRRenderResultType);

 private:
  const Kept<CMPageGenerator> generator_;
  const int32_t number_;
};

class CMPages : public Collection<CMPages, IPages> {
 public:
  explicit CMPages(CMPageGenerator&);

  CMPageGenerator* Parent() const { return generator_.get(); }
  int32_t Count() const;  // formats them all
  Result<Kept<CMPage>> Item(Idle, int32_t number);

 private:
  const Kept<CMPageGenerator> generator_;
};

}  // namespace vr
