#include "plugins/export/common/format_library.h"

#include <algorithm>

namespace vr {
namespace {

// The text of the last failure before there was a handle.
thread_local std::string textWithoutHandle;

FormatJob& jobOf(ExportHandle handle) {
  return *static_cast<FormatJob*>(handle);
}

FormatOptions optionsFor(const LibraryFormat& format, CWnd* parent, const ExportReportInfo& report,
                         const void* given) {
  if (!format.options) return {};
  if (!given && format.ask) return format.ask(parent, report, *format.options);
  return {*format.options, given};
}

}  // namespace

FormatLibrary::FormatLibrary(std::vector<LibraryFormat> formats) : formats_(std::move(formats)) {
  for (const LibraryFormat& format : formats_)
    names_.push_back(format.nameId ? resourceText(format.nameId) : std::string());
  for (size_t i = 0; i < formats_.size(); i++) {
    const LibraryFormat& format = formats_[i];
    // Whoever writes pages gets values of RTF and HTML with their looks.
    const uint16_t valueFormats = format.feed == ExportFeed::Pages ? kPageValueFormats : 0;
    infos_.push_back({.name = names_[i].c_str(),
                      .formatId = format.id,
                      .leftToRight = format.leftToRight,
                      .feed = format.feed,
                      .pageOptions = uint16_t(format.pageOptions | valueFormats)});
  }
  for (const ExportFormatInfo& info : infos_) pointers_.push_back(&info);
  list_ = {.count = uint32_t(pointers_.size()), .formats = pointers_.data()};
}

const LibraryFormat* FormatLibrary::find(uint32_t formatId) const {
  const auto found = std::ranges::find(formats_, formatId, &LibraryFormat::id);
  return found == formats_.end() ? nullptr : &*found;
}

void FormatJob::listFiles() {
  filePointers_.clear();
  for (ExportFileInfo& file : files) {
    if (!file.extension) file.extension = format_->extension;
    if (!file.mimeType) file.mimeType = format_->mimeType;
    filePointers_.push_back(&file);
  }
  fileList_ = {.count = uint32_t(files.size()), .files = filePointers_.data()};
}

int32_t FormatEntries::init(const FormatLibrary& library, void* parent, const ExportReportInfo* report,
                            uint32_t formatId, const void* given, ExportHandle* handle,
                            const ExportFileList** files) {
  *handle = nullptr;
  *files = nullptr;
  return answerEntry(textWithoutHandle, [&] {
    const LibraryFormat* format = library.find(formatId);
    if (!format) throw ExportFailure(kExportNotImplemented);
    // The job refers to its options while it is made, and keeps them. Moving them moves no text.
    FormatOptions options = optionsFor(*format, static_cast<CWnd*>(parent), *report, given);
    std::unique_ptr<FormatJob> job = format->make({*report, formatId, options});
    job->options_ = std::move(options);
    job->format_ = format;
    if (job->files.empty() && job->hasFiles) job->files.emplace_back();
    job->listFiles();
    *files = &job->fileList_;
    *handle = job.release();
  });
}

// An abandoned export leaves nothing to remove: the library's own files appear only when they are finished.
int32_t FormatEntries::term(ExportHandle handle, uint32_t) {
  delete static_cast<FormatJob*>(handle);
  return kExportDone;
}

int32_t FormatEntries::encodeOptions(ExportHandle handle, void** options, uint32_t* length) {
  const std::vector<std::byte>& encoded = jobOf(handle).options_.encoded();
  *options = encoded.empty() ? nullptr : const_cast<std::byte*>(encoded.data());
  *length = uint32_t(encoded.size());
  return kExportDone;
}

int32_t FormatEntries::decodeOptions(ExportHandle handle, void* options) {
  if (const OptionsForm* form = jobOf(handle).format_->options; form && options)
    vr::decodeOptions(*form, options);
  return kExportDone;
}

int32_t FormatEntries::start(ExportHandle handle, const ExportJobInfo* info) {
  FormatJob& job = jobOf(handle);
  job.job_ = info;
  return answerEntry(job.errorText_, [&] { job.start(); });
}

int32_t FormatEntries::end(ExportHandle handle) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] {
    job.finish();
    if (job.format_) job.listFiles();
  });
}

int32_t FormatEntries::record(ExportHandle handle, const ExportRecordInfo& info) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] { job.record(info); });
}

int32_t FormatEntries::currentRecord(ExportHandle handle, int32_t isLast) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] {
    ExportRecordInfo info{};
    info.size = sizeof info;
    expectDone(job.job().GetRecordInfo(job.job().context, &info));
    info.isLast = isLast;
    job.record(info);
  });
}

uint32_t FormatEntries::shownPageNumber(ExportHandle handle) {
  return jobOf(handle).shownPageNumber();
}

int32_t FormatEntries::needsPage(ExportHandle handle, uint32_t page, int32_t* needed) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] { *needed = job.needsPage(page); });
}

uint16_t FormatEntries::rangeCount(ExportHandle handle) {
  return uint16_t(jobOf(handle).pageRanges().size());
}

int32_t FormatEntries::range(ExportHandle handle, uint16_t index, uint32_t* first, uint32_t* last) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] {
    const PageRange range = job.pageRanges().at(index);
    *first = range.first;
    *last = range.last;
  });
}

int32_t FormatEntries::page(ExportHandle handle, uint32_t page, bool isLast, std::string_view content) {
  FormatJob& job = jobOf(handle);
  return answerEntry(job.errorText_, [&] { job.page(page, isLast, content); });
}

const char* FormatEntries::errorText(ExportHandle handle) {
  return handle ? jobOf(handle).errorText_.c_str() : textWithoutHandle.c_str();
}

}  // namespace vr
