// A job draws each document into a PDF file. That file is the result, or a temporary one that goes to a
// printer of the system.
#include <fcntl.h>
#include <unistd.h>

#include "platform/base/text.h"
#include "platform/draw/bitmap.h"
#include "platform/print/background_pages.h"
#include "platform/print/cups.h"
#include "platform/print/device.h"
#include "platform/print/job_name.h"
#include "platform/system/file.h"

namespace vr {
namespace {

// The texts of file errors follow each other in the order of CFileException's causes.
ErrorCode codeOf(int cause) {
  constexpr uint32_t kFileErrors = 14529;
  return kFileErrors + uint32_t(cause);
}

// A link whose file is gone takes its name, too.
bool isTaken(const std::string& path) {
  return !faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW);
}

// A name after the title that the folder does not have yet.
std::string newFileIn(const std::string& folder, const std::string& title) {
  const std::string name = FileNameOfJob(title);
  std::string path = folder + "/" + name + ".pdf";
  for (int i = 2; isTaken(path); ++i) path = folder + "/" + name + " (" + std::to_string(i) + ").pdf";
  return path;
}

// A document on its way into a file.
struct Document {
  Document(std::unique_ptr<WholeFile> to, const DeviceInfo& page)
      : file(std::move(to)), writer(*file), pages(std::make_shared<BackgroundPages>(writer, page)) {}
  std::unique_ptr<WholeFile> file;
  PdfWriter writer;
  std::shared_ptr<BackgroundPages> pages;
  int pageCount = 0;
};

}  // namespace

std::string FileNameOfJob(const std::string& title) {
  constexpr size_t kLongest = 200;
  std::string name = title.substr(0, characterStart(title, kLongest));
  for (char& c : name)
    if (c == '/' || uint8_t(c) < ' ') c = '_';
  return name.empty() || name[0] == '.' ? "Report" + name : name;
}

struct PrintJob::Job {
  std::string printer, port;
  DEVMODE mode;
  std::string title, outputFile, path;
  std::string folder;                  // the one that takes a new file; empty: the file was named
  std::unique_ptr<Document> document;  // the last one stays: the context still draws on its target
  bool documentIsOpen = false, pageIsOpen = false;

  bool spools() const { return printer != kPdfPrinter && outputFile.empty(); }
  ErrorCode start();
  ErrorCode finish();
  void abandon();
  ErrorCode fail(int osError) {
    abandon();
    return codeOf(CFileException::causeOf(osError));
  }
};

ErrorCode PrintJob::Job::start() {
  folder.clear();
  if (spools()) {
    TemporaryFile spool = makeTemporaryFile();
    close(spool.descriptor);
    path = spool.path;
  } else {
    const std::string& place = outputFile.empty() ? port : outputFile;
    auto status = fileStatus(place);
    folder = status && status->isFolder ? place : "";
    path = folder.empty() ? place : newFileIn(folder, title);
  }
  auto file = std::make_unique<WholeFile>();
  if (int osError = file->create(path)) return fail(osError);
  document = std::make_unique<Document>(std::move(file), pageOf(printer, mode));
  documentIsOpen = true;
  return 0;
}

ErrorCode PrintJob::Job::finish() {
  if (!document->pageCount) {
    abandon();
    return 0;
  }
  document->pages->finish();
  int osError = document->writer.finish(title);
  std::function<std::string()> nextName;  // Another job may have taken ours meanwhile.
  if (!folder.empty())
    nextName = [this] {
      return path = newFileIn(folder, title);
    };
  if (!osError) osError = document->file->finish(nextName);
  if (osError) return fail(osError);
  documentIsOpen = false;
  if (!spools()) return 0;
  bool printed = printOnSystem(printer, title, mode, path);
  abandon();  // removes the temporary file; the system has its own copy
  return printed ? ErrorCode(0) : codeOf(CFileException::hardIO);
}

void PrintJob::Job::abandon() {
  documentIsOpen = pageIsOpen = false;
  if (document) {
    document->pages->discard();
    document->file->abandon();
  }
  if (spools()) unlink(path.c_str());
  path.clear();
}

PrintJob::PrintJob(const std::string& printer, const std::string& port, const DEVMODE& mode)
    : CDC(printerInformation(printer, mode)), job_(std::make_unique<Job>()) {
  job_->printer = printer;
  job_->port = port;
  job_->mode = mergeSettings(printer, mode);
}
PrintJob::~PrintJob() {
  AbortDoc();
}

ErrorCode PrintJob::StartDoc(const std::string& title, const std::string& outputFile) try {
  AbortDoc();
  job_->title = title;
  job_->outputFile = outputFile;
  job_->path.clear();
  auto all = printers();
  auto printer = std::find_if(all.begin(), all.end(), [&](auto& p) { return p.name == job_->printer; });
  if (printer == all.end()) return codeOf(CFileException::fileNotFound);
  if (job_->port.empty()) job_->port = printer->port;
  if (auto e = job_->start()) return e;
  setTarget(job_->document->pages);
  return 0;
} catch (const CFileException& e) {
  return codeOf(e.cause);
}

bool PrintJob::documentIsOpen() const {
  return job_->documentIsOpen;
}

bool PrintJob::goesToPaper() const {
  return job_->spools();
}

CDC& PrintJob::StartPage() {
  if (job_->documentIsOpen && !std::exchange(job_->pageIsOpen, true)) job_->document->pages->beginPage();
  return *this;
}

ErrorCode PrintJob::EndPage() {
  if (!job_->pageIsOpen) return codeOf(CFileException::invalidFile);
  job_->pageIsOpen = false;
  job_->document->pages->endPage();
  ++job_->document->pageCount;
  int osError = job_->document->file->error();
  return osError ? job_->fail(osError) : ErrorCode(0);
}

ErrorCode PrintJob::EndDoc() {
  if (!job_->documentIsOpen) return codeOf(CFileException::invalidFile);
  if (job_->pageIsOpen)
    if (auto e = EndPage()) return e;
  return job_->finish();
}

void PrintJob::AbortDoc() {
  if (job_->documentIsOpen) job_->abandon();
}

const std::string& PrintJob::path() const {
  return job_->path;
}

bool drawJpeg(CDC& dc, std::string_view bytes, Rect to) {
  const auto* pages = dynamic_cast<BackgroundPages*>(&dc.target());
  const bool isPage = pages ? pages->isOpen() : dynamic_cast<PdfTarget*>(&dc.target()) != nullptr;
  if (!isPage || !isJpegForPdf(bytes)) return false;
  Bitmap picture(1, 1);  // The pixel only carries the file, which the page gets in its place.
  picture.jpeg = std::make_shared<std::string>(bytes);
  dc.DrawBitmap(picture, to, {0, 0, 1, 1});
  return true;
}

}  // namespace vr
