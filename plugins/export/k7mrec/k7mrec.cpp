// Columns of fixed width: as wide as their longest value, with a blank between them and CR LF behind each
// row. Numbers stand at the right. The widths are known at the end only, so the values wait in a temporary
// file: each with an Entry before it, and a zero behind it. The engine's texts have no zeros within.
#include <cstdio>

#include "platform/base/text.h"
#include "plugins/export/common/data_dialog.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/table_job.h"

namespace vr {
namespace {

enum Entry : char { AtLeft = 'l', AtRight = 'r', EndOfRow = 'e' };

class WaitingTexts {
 public:
  WaitingTexts() : file_(std::tmpfile(), std::fclose) {
    if (!file_) throw ExportFailure(kExportDiskFull);
  }
  ~WaitingTexts() { std::free(text_); }
  WaitingTexts(const WaitingTexts&) = delete;

  void add(Entry entry, std::string_view text = {}) {
    if (std::fputc(entry, file_.get()) == EOF ||
        (!text.empty() && std::fwrite(text.data(), 1, text.size(), file_.get()) != text.size()) ||
        std::fputc(0, file_.get()) == EOF)
      throw ExportFailure(kExportDiskFull);
  }
  void rewind() {
    if (std::fflush(file_.get())) throw ExportFailure(kExportDiskFull);
    std::rewind(file_.get());
  }
  std::pair<Entry, std::string_view> next() {
    const ssize_t length = getdelim(&text_, &capacity_, 0, file_.get());
    if (length <= 1) throw ExportFailure(kExportFailed);
    return {Entry(*text_), {text_ + 1, size_t(length) - 2}};
  }

 private:
  std::unique_ptr<std::FILE, int (*)(std::FILE*)> file_;
  char* text_ = nullptr;
  size_t capacity_ = 0;
};

class FixedWidths : public TableJob {
 public:
  explicit FixedWidths(const FormatJobRequest& request)
      : TableJob(request.report), texts_(request.options.as<ExportDataOptions>()) {}

  void finish() override {
    TableJob::finish();
    const std::unique_ptr<FormatOutput> output = engineOutput(job(), /*file=*/0);
    waiting_.rewind();
    for (uint64_t row = 0; row < rows_; ++row) {
      for (size_t i = 0;; ++i) {
        const auto [entry, text] = waiting_.next();
        if (entry == EndOfRow) break;
        if (i) output->write(' ');
        const std::string blanks(widths_[i] - characterCount(text), ' ');
        output->write(entry == AtRight ? blanks : text);
        output->write(entry == AtRight ? text : blanks);
      }
      output->write("\r\n");
    }
    output->finish();
  }

 private:
  void writeValue(const TableColumn& column, const ExportValue& value) override {
    const std::string text = inOneLine(texts_.textOf(job(), column, value));
    if (cells_ == widths_.size()) widths_.push_back(0);
    size_t& width = widths_[cells_++];
    width = std::max(width, characterCount(text));
    waiting_.add(isNumber(column.type) ? AtRight : AtLeft, text);
  }
  void endRow() override {
    waiting_.add(EndOfRow);
    cells_ = 0;
    ++rows_;
  }

  CellTexts texts_;
  std::vector<size_t> widths_;  // in characters
  size_t cells_ = 0;            // of this row
  WaitingTexts waiting_;
  uint64_t rows_ = 0;
};

}  // namespace

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportDataOptions>();
  static const FormatLibrary library({
      {0, textId::exportRecordStyle, "rec", "text/plain", ExportFeed::Records, makeFormatJob<FixedWidths>,
       &options, askForDataOptions},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
