// The pages of a report, one at a time, as output/content/page_content_stream.h describes them.
#include "framework/files/memory_file.h"
#include "output/export/job/export_job.h"
#include "output/formatting/formatted_page.h"
#include "output/formatting/formatter.h"
#include "platform/system/private_folder.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

PFOptionTable optionsFor(const ExportFormatInfo& format, uint16_t version) {
  PFOptionTable options;
  options.Set(PageOption::Images, 1);  // vrDIBImageType
  if (version < kExportVersion800) return options;
  const bool grids = format.pageOptions & kPageFieldsAndGrids;
  const bool fields = grids || format.pageOptions & kPageFields;
  options.Set(PageOption::ValueFormats,
              (fields ? vrIncludeFieldValues : 0) |
                  (format.pageOptions & kPageValueFormats ? vrAllowComplexFieldFormatting : 0));
  if (grids) options.Set(PageOption::WholeFormats, 1);
  return options;
}

}  // namespace

class PageExportJob::Pages final : public PrintPageOutput {
 public:
  Pages(PageExportJob& job, DSDataSourceBase& source, DSReportParameters& parameters)
      : PrintPageOutput(job.document_, source, parameters),
        job_(job),
        options_(optionsFor(job.session_.GetFormatInfo(), job.library_.version)) {
    needsAllValues = true;
  }

  // If the report shows the count of its pages, formats all of them once for that count, before any is
  // exported.
  ErrorCode Prepare() {
    bool statesChanged = false;
    isCounting_ = true;
    if (auto e = FormatAllPages(job_.measuring_, statesChanged)) return e;
    isCounting_ = false;
    if (statesChanged) job_.ShowCounted();
    if (PFReportFormatter* formatter = statesChanged ? findFormatter() : nullptr)
      formatter->DropCachedPages();
    return 0;
  }

  ErrorCode ExportRanges(uint16_t count) {
    for (uint16_t range = 0; range < count; ++range) {
      uint32_t first = 1, last = 1;
      if (auto e = job_.checked(job_.library_.GetNthPageRange(job_.handle_, range, &first, &last))) return e;
      bool more = true;
      for (uint32_t number = std::max(first, 1u); number <= last && more; ++number)
        if (auto e = exportPage(number, /*needed=*/true, more)) return e;
      if (stopped_) break;
    }
    return 0;
  }

  ErrorCode ExportNeeded() {
    bool more = true;
    for (uint32_t number = 1; more; ++number) {
      int32_t needed = 1;
      if (auto e = job_.checked(job_.library_.PageNeeded(job_.handle_, number, &needed))) return e;
      if (auto e = exportPage(number, needed, more)) return e;
    }
    return 0;
  }

  ErrorCode CheckExported() const {
    if (isDeclined_.value_or(false)) return QMSetError(error::userCancelled);
    return exported_ || stopped_ ? 0 : QMSetError(error::noPagesExported);
  }

  // The number of the current page's first record, from 1, but 0 on the first page. Null before that.
  std::optional<uint32_t> GetFirstRecord() const {
    if (!current_) return {};
    return firstRecordOf(current_);
  }

 private:
  void OnPageFormatted(uint32_t page, bool) override {
    if (isCounting_) job_.ShowCounting(page, GetRecordsPrinted());
  }

  // `more` tells whether the report has a next page.
  ErrorCode exportPage(uint32_t number, bool needed, bool& more) {
    more = false;
    uint32_t reached = number;  // becomes that of the last page, if there are fewer
    Ref<PFFormattedPage> page;
    if (auto e = FormatPage(reached, job_.measuring_, page)) return exportFailure(e);
    if (!page || reached < number) {
      stopped_ = job_.session_.IsCancelled();
      return 0;
    }
    current_ = number;
    if (needed)
      if (auto e = handOver(number, *page)) return e;
    job_.recordsDone_ = findFormatter()->FindPageState(number).recordCount;
    const bool isSecondOver = job_.IsSecondOver();
    stopped_ = isSecondOver && job_.session_.CheckCancel();
    more = !stopped_ && !page->lastPage;
    if (const uint32_t next = more && isSecondOver ? firstRecordOf(number + 1) : 0)
      job_.ShowProgress(next - 1);
    return 0;
  }

  ErrorCode handOver(uint32_t number, PFFormattedPage& page) {
    QMMemFile content;
    PFPageContentStream stream(&content);
    stream.CopyOptions(options_);
    stream.pictureZoom = kExportPictureZoom;
    stream.keepsVectors = job_.session_.GetFormatInfo().pageOptions & kPageVectors;
    stream.keepsPictures = job_.session_.GetFormatInfo().pageOptions & kPagePictures;
    stream.keepsTexts = job_.session_.GetFormatInfo().pageOptions & kPageTexts;
    ErrorCode failure = page.Save(stream);
    if (!failure) failure = stream.Flush();
    if (failure) return exportFailure(failure);

    const std::string& bytes = content.GetBytes();
    ExportFormatDll& library = job_.library_;
    int32_t answer;
    if (library.ProcessMemPage) {
      answer =
          library.ProcessMemPage(job_.handle_, number, page.lastPage, bytes.data(), uint32_t(bytes.size()));
    } else {
      if (auto e = guarded([&] { writeToFile(bytes); })) return exportFailure(e);
      answer = library.ProcessPage(job_.handle_, number, page.lastPage, path_.c_str());
    }
    ++exported_;
    return job_.checked(answer);
  }

  void writeToFile(std::string_view bytes) {
    if (!folder_) path_ = folder_.emplace() / "page";
    CFile file(path_, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive);
    file.Write(bytes.data(), bytes.size());
    file.Close();
  }

  uint32_t firstRecordOf(uint32_t page) const {
    PFReportFormatter* formatter = findFormatter();
    const PFRecordState* record = formatter ? formatter->FindPageState(page).start.record.get() : nullptr;
    return record ? record->GetNumber() + 1 : 0;
  }

  PageExportJob& job_;
  const PFOptionTable options_;
  std::optional<PrivateFolder> folder_;  // for a library that takes no pages in memory
  std::string path_;
  uint32_t current_ = 0, exported_ = 0;
  bool isCounting_ = false;  // before the first page is exported
  bool stopped_ = false;     // by a cancel
};

ErrorCode PageExportJob::ProcessData() {
  Pages pages(*this, source(), session_.GetParameters());
  pages_ = &pages;
  ErrorCode failure = pages.Prepare();
  if (failure) {
    failure = exportFailure(failure);
  } else {
    const uint16_t ranges = library_.GetNPageRanges(handle_);
    failure = ranges ? pages.ExportRanges(ranges) : pages.ExportNeeded();
  }
  pages_ = nullptr;
  return failure ? failure : pages.CheckExported();
}

int32_t PageExportJob::GetRecordInfo(ExportRecordInfo* info) {
  const std::optional<uint32_t> record = pages_ ? pages_->GetFirstRecord() : std::nullopt;
  if (!record) return kExportMissing;
  info->recordNumber = *record;
  info->groupsBegun = info->groupsEnded = UINT16_MAX;  // not known for a page
  info->isLast = 0;
  return kExportDone;
}

}  // namespace vr
