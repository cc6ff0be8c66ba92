/*
 * Turns each page into HTML as it comes and parks the text in a spool, with `pages_` holding the
 * byte range of each. `finish` then copies the ranges out, into one document or into a file for
 * each page. Pictures of separated pages go the same way: a hook puts their bytes into the same
 * spool while a page is converted and gives back a link. So the ranges of pages and pictures lie
 * mixed in the spool, and each must be noted exactly.
 */
#include "plugins/export/k7mhtml/html_job.h"

#include <filesystem>

#include "plugins/export/common/html/html_text.h"
#include "plugins/export/common/new_files.h"

namespace vr {

constexpr std::string_view kJpegEnding = ".jpg";

// Without a file name the further files would have nothing to be named after, so all pages then go
// into one document, even if separated ones were asked for. `html_` reads `separated_`, which must
// stay declared before it.
HtmlJob::HtmlJob(const FormatJobRequest& request)
    : options_(request.options.as<ExportHtmlOptions>()),
      path_(options_.fileName ? options_.fileName : ""),
      title_(titleOf(request.report)),
      separated_(options_.separatedPages && !path_.empty()),
      html_(separated_ ? HtmlHooks{.addressOf =
                                       [this](const std::string& file) {
                                         return addressOf(file);
                                       }}
                       : HtmlHooks{}) {
  if (!path_.empty()) files.push_back({.writtenByLibrary = 1, .fileName = path_.c_str()});
}

void HtmlJob::write(const PageContent& page) {
  std::string html;
  html_.Write(page, html);
  // Taken after the conversion, not before: `addressOf` may have spooled pictures meanwhile, and
  // the page's range must not cover their bytes.
  const uint64_t begin = spool_.size();
  spool_.write(html);
  pages_.push_back({page.number, begin, spool_.size()});
}

void HtmlJob::finish() {
  if (separated_) return writeFiles();
  writeDocument(path_.empty() ? *engineOutput(job(), /*file=*/0) : *ownOutput(path_));
}

void HtmlJob::writeDocument(FormatOutput& output) {
  output.write(html_.GetHead(title_));
  for (size_t page = 0; page < pages_.size(); ++page) writePage(output, page);
  output.write(kHtmlEnd);
  output.finish();
}

void HtmlJob::writeFiles() {
  NewFiles files(path_);
  const std::string head = html_.GetHead(title_);
  for (size_t page = 0; page < pages_.size(); ++page) {
    const std::unique_ptr<FormatOutput> output = ownOutput(files.Add(nameOf(page)));
    output->write(head);
    writePage(*output, page);
    output->write(kHtmlEnd);
    output->finish();
  }
  for (const Picture& picture : pictures_) {
    const std::unique_ptr<FormatOutput> output = ownOutput(files.Add(picture.name));
    spool_.copyTo(*output, picture.begin, picture.end);
    output->finish();
  }
  // Every output is finished by now. The further files are listed only after this call, so a
  // failure on the way lists none of them.
  files.Publish();
  const auto add = [&](const std::string& name, const char* mimeType) {
    addFile(std::filesystem::path(path_).replace_filename(name).string(), mimeType);
  };
  // The constructor has listed the first page's file already.
  for (size_t page = 1; page < pages_.size(); ++page) add(nameOf(page), /*mimeType=*/nullptr);
  for (const Picture& picture : pictures_)
    add(picture.name, picture.name.ends_with(kJpegEnding) ? "image/jpeg" : "image/png");
}

std::string HtmlJob::addressOf(const std::string& file) {
  // Pictures are told apart by their hash alone. One that is repeated on ten pages is spooled for
  // the first and only linked for the other nine.
  const size_t hash = std::hash<std::string>()(file);
  auto known = std::ranges::find(pictures_, hash, &Picture::hash);
  if (known == pictures_.end()) {
    // The count goes on across all pages: beside "orders.html", the third different picture is
    // "orders-picture3.png" if it is no JPEG.
    const std::string name = std::filesystem::path(path_).stem().string() + "-picture" +
                             std::to_string(pictures_.size() + 1) +
                             std::string(isJpeg(file) ? kJpegEnding : ".png");
    const uint64_t begin = spool_.size();
    spool_.write(file);
    known = pictures_.insert(pictures_.end(), {hash, name, begin, spool_.size()});
  }
  return linkToFile(known->name);
}

std::string HtmlJob::nameOf(size_t page) const {
  const std::filesystem::path path(path_);
  // The first page keeps the name that the client gave. The others carry the page's number, not
  // its index: index 1 with number 6 gives "orders-6.html".
  if (!page) return path.filename().string();
  return path.stem().string() + '-' + std::to_string(pages_[page].number) + path.extension().string();
}

std::string HtmlJob::linkTo(size_t page) const {
  return separated_ ? linkToFile(nameOf(page)) : "#page" + std::to_string(pages_[page].number);
}

void HtmlJob::writePage(FormatOutput& output, size_t page) {
  if (options_.pageNavigator) {
    const size_t last = pages_.size() - 1;
    HtmlPageLinks links;
    // Links that lead nowhere stay empty: the first two on the first page, the other two on the
    // last, and all four if there is just one page.
    if (page > 0) {
      links.first = linkTo(0);
      links.previous = linkTo(page - 1);
    }
    if (page < last) {
      links.next = linkTo(page + 1);
      links.last = linkTo(last);
    }
    output.write(htmlNavigator(links, uint32_t(page + 1), uint32_t(pages_.size())));
  }
  spool_.copyTo(output, pages_[page].begin, pages_[page].end);
}

}  // namespace vr
