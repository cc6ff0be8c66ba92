// The data interchange format, in lines that end in CR LF:
//
//   TABLE    0,1  "title"
//   VECTORS  0,n  ""         columns
//   TUPLES   0,n  ""         rows
//   DATA     0,0  ""
//   -1,0 BOT                 begins a row; then its cells:
//   0,12.5 V                   a number
//   0,1 TRUE  0,0 FALSE        a boolean
//   1,0 "text"                 anything else, with doubled quotes
//   -1,0 EOD
#include "plugins/export/common/data_dialog.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/table_job.h"

namespace vr {
namespace {

constexpr int kCountDigits = 10;  // room for a number that is known at the end

std::string quotedForDif(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : inOneLine(text)) {
    if (c == '"') quoted += c;
    quoted += c;
  }
  return quoted + '"';
}

class DataInterchange : public TableJob {
 public:
  explicit DataInterchange(const FormatJobRequest& request)
      : TableJob(request.report), texts_(request.options.as<ExportDataOptions>()) {}

  void start() override {
    output_ = engineOutput(job(), /*file=*/0);
    mostCells_ = columns().size();
    std::string header =
        "TABLE\r\n0,1\r\n" + quotedForDif(report().title ? report().title : "") + "\r\nVECTORS\r\n0,";
    columnCountAt_ = header.size();
    // Rows of cross-tabs may be longer than the others, which only the end tells.
    header += hasGrids() ? std::string(kCountDigits, '0') : std::to_string(mostCells_);
    header += "\r\n\"\"\r\nTUPLES\r\n0,";
    rowCountAt_ = header.size();
    header.append(kCountDigits, '0');
    header += "\r\n\"\"\r\nDATA\r\n0,0\r\n\"\"\r\n";
    output_->write(header);
  }
  void finish() override {
    TableJob::finish();
    output_->write("-1,0\r\nEOD\r\n");
    writeCount(rowCountAt_, rows_);
    if (hasGrids()) writeCount(columnCountAt_, mostCells_);
    output_->finish();
  }

 private:
  void writeCount(size_t at, uint64_t number) {
    const std::string count = std::to_string(number);
    output_->writeAt(at + kCountDigits - count.size(), count);
  }
  void writeValue(const TableColumn& column, const ExportValue& value) override {
    if (!cells_++) output_->write("-1,0\r\nBOT\r\n");
    const std::string_view text = texts_.textOf(job(), column, value);
    if (value.isNull || isText(value.type) || isMoment(value.type) || !texts_.isPlain(value.type)) {
      output_->write("1,0\r\n" + quotedForDif(text) + "\r\n");
      return;
    }
    output_->write("0,");
    output_->write(text);
    const bool isBoolean = value.type == ExportValueType::Boolean;
    output_->write(!isBoolean ? "\r\nV\r\n" : value.number != 0 ? "\r\nTRUE\r\n" : "\r\nFALSE\r\n");
  }
  void endRow() override {
    ++rows_;
    mostCells_ = std::max(mostCells_, std::exchange(cells_, 0));
  }

  CellTexts texts_;
  std::unique_ptr<FormatOutput> output_;
  size_t columnCountAt_ = 0, rowCountAt_ = 0;
  uint64_t rows_ = 0;
  size_t cells_ = 0, mostCells_ = 0;  // of this row, and of the longest
};

}  // namespace

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportDataOptions>();
  static const FormatLibrary library({
      {0, textId::exportDataInterchange, "dif", "text/x-dif", ExportFeed::Records,
       makeFormatJob<DataInterchange>, &options, askForDataOptions},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
