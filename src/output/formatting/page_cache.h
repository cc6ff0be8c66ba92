// The pages of one formatter that are most likely to be asked for again: the first, the last, and some
// others that were used most recently.
#pragma once
#include <vector>

#include "framework/base/object.h"
#include "framework/base/ref.h"

namespace vr {

class PFFormattedPage;
class PFReportFormatter;

class PFPageCache : public QMObject {
 public:
  explicit PFPageCache(PFReportFormatter* = nullptr);  // Without one there is no preview picture.
  ~PFPageCache() override;

  // The page comes with its lines and boxes. Answers null if it is not there.
  Ref<PFFormattedPage> Find(uint32_t page);
  Ref<PFFormattedPage> FindNext(const PFFormattedPage&);  // Nothing here calls it.
  void Add(Ref<PFFormattedPage>);                         // a second first or last page is not kept
  void Remove(uint32_t page);
  void DiscardFrom(uint32_t page);
  void FlushFirstPage();  // The first page becomes the preview picture of its document.

  size_t recentPages = 3;

 private:
  template <class Test>
  void dropWhere(Test goes);

  PFReportFormatter* formatter_;
  Ref<PFFormattedPage> first_, last_;
  std::vector<Ref<PFFormattedPage>> recent_;  // the latest first
};

}  // namespace vr
