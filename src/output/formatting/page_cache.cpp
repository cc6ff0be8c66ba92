/*
 * Holds formatted pages by number in three places: the first page, the last page, and a short list
 * of others with the latest used in front. Find looks through them in that order and completes the
 * cross-section objects of a page before handing it out. Removal goes through dropWhere, which
 * covers all three.
 */
#include "output/formatting/page_cache.h"

#include "output/formatting/formatter.h"

namespace vr {

PFPageCache::PFPageCache(PFReportFormatter* formatter) : formatter_(formatter) {}
PFPageCache::~PFPageCache() = default;

Ref<PFFormattedPage> PFPageCache::Find(uint32_t number) {
  Ref<PFFormattedPage> page;
  if (number == 1) {
    page = first_;
  } else if (last_ && last_->GetPageNumber() == number) {
    page = last_;
  } else if (auto at = std::ranges::find(recent_, number, &PFFormattedPage::GetPageNumber);
             at != recent_.end()) {
    // Moves the page to the front and keeps the order of the rest: 7, 5, 3 becomes 3, 7, 5 when
    // page 3 is found.
    std::rotate(recent_.begin(), at, at + 1);
    page = recent_.front();
  }
  if (page) page->BuildCrossSectionObjects();
  return page;
}

Ref<PFFormattedPage> PFPageCache::FindNext(const PFFormattedPage& page) {
  return Find(page.GetPageNumber() + 1);
}

void PFPageCache::Add(Ref<PFFormattedPage> page) {
  if (page->GetPageNumber() == 1) {
    // A first page already held stays, and the new one is dropped; to replace it, it must be
    // removed before.
    if (first_) return;
    first_ = std::move(page);
    if (!first_->HasDeferredObjects()) FlushFirstPage();
  } else if (page->lastPage) {
    if (!last_) last_ = std::move(page);
  } else {
    // This also empties the slot of the last page if it held the same number, as when a report has
    // grown beyond it.
    Remove(page->GetPageNumber());
    recent_.insert(recent_.begin(), std::move(page));
    if (recent_.size() > recentPages) recent_.pop_back();
  }
}

template <class Test>
void PFPageCache::dropWhere(Test goes) {
  for (Ref<PFFormattedPage>* slot : {&first_, &last_})
    if (*slot && goes((*slot)->GetPageNumber())) slot->reset();
  std::erase_if(recent_, [&](const Ref<PFFormattedPage>& page) { return goes(page->GetPageNumber()); });
}

void PFPageCache::Remove(uint32_t page) {
  dropWhere([=](uint32_t number) { return number == page; });
}

void PFPageCache::DiscardFrom(uint32_t page) {
  dropWhere([=](uint32_t number) { return number >= page; });
}

void PFPageCache::FlushFirstPage() {
  if (formatter_ && first_ && !formatter_->IsSubreportData()) Find(1)->MakePreviewPicture();
}

}  // namespace vr
