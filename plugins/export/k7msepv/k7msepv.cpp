// Separated values, as in RFC 4180:
//
//   Amount,Customer,Order Date         CR LF
//   12.5,"Smith, ""Joe""",2026-01-31   CR LF
//
// The line of names can be left out. A null is nothing between two separators, an empty text is two quotes.
#include <algorithm>
#include <array>

#include "platform/base/text.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/table_job.h"
#include "plugins/export/k7msepv/separators_dialog.h"

namespace vr {
namespace {

struct Style {
  std::string separator = ",";
  std::string quote = "\"";
  bool quotesAllTexts = false;
  bool hasColumnNames = true;
};

class SeparatedValues : public TableJob {
 public:
  SeparatedValues(const ExportReportInfo& report, Style style, CellTexts texts)
      : TableJob(report), style_(std::move(style)), texts_(std::move(texts)) {
    for (const char c : style_.separator + style_.quote + "\r\n") isSpecial_[uint8_t(c)] = true;
  }

  void start() override {
    output_ = engineOutput(job(), /*file=*/0);
    if (!style_.hasColumnNames || columns().empty()) return;
    for (const TableColumn& column : columns()) writeText(column.name, style_.quotesAllTexts);
    endRow();
  }
  void finish() override {
    TableJob::finish();
    output_->finish();
  }

 private:
  void writeValue(const TableColumn& column, const ExportValue& value) override {
    if (value.isNull)
      separate();
    else
      writeText(texts_.textOf(job(), column, value), style_.quotesAllTexts && isText(column.type));
  }
  void separate() {
    if (!isFirst_) output_->write(style_.separator);
    isFirst_ = false;
  }
  void writeText(std::string_view text, bool isQuoted) {
    separate();
    if (isQuoted || text.empty() || std::ranges::any_of(text, [&](char c) { return isSpecial_[uint8_t(c)]; }))
      writeQuoted(text);
    else
      output_->write(text);
  }
  void writeQuoted(std::string_view text) {
    output_->write(style_.quote);
    for (size_t quote; (quote = text.find(style_.quote)) != text.npos;) {
      const size_t end = quote + style_.quote.size();
      output_->write(text.substr(0, end));
      output_->write(style_.quote);
      text.remove_prefix(end);
    }
    output_->write(text);
    output_->write(style_.quote);
  }
  void endRow() override {
    output_->write("\r\n");
    isFirst_ = true;
  }

  const Style style_;
  std::array<bool, 256> isSpecial_{};  // by byte; a value with one of them is quoted
  CellTexts texts_;
  std::unique_ptr<FormatOutput> output_;
  bool isFirst_ = true;
};

template <char separator>
std::unique_ptr<FormatJob> makeSeparated(const FormatJobRequest& request) {
  const auto& options = request.options.as<ExportValueLinesOptions>();
  return std::make_unique<SeparatedValues>(
      request.report, Style{.separator = {separator}, .hasColumnNames = options.columnNames != 0},
      CellTexts(options));
}

// `stringDelimiter` is the character around texts. A client that wants none gives a comma, which could not
// serve as one. Then only values that need quotes have them; with any other character, all texts have it.
std::unique_ptr<FormatJob> makeCharacterSeparated(const FormatJobRequest& request) {
  const auto& options = request.options.as<ExportSeparatedValuesOptions>();
  Style style{.hasColumnNames = options.columnNames != 0};
  if (options.fieldDelimiter && *options.fieldDelimiter) style.separator = options.fieldDelimiter;
  if (options.stringDelimiter && options.stringDelimiter != ',') {
    style.quotesAllTexts = true;
    style.quote.clear();
    appendCharacter(style.quote, options.stringDelimiter);
  }
  // What stands around a value must not occur in what stands between two.
  if (style.separator.find(style.quote) != std::string::npos) style.quote = style.quote == "\"" ? "'" : "\"";
  return std::make_unique<SeparatedValues>(request.report, std::move(style), CellTexts(options));
}

}  // namespace

const FormatLibrary& formatLibrary() {
  using enum ExportFeed;
  static const OptionsForm lines = optionsForm<ExportValueLinesOptions>();
  static const OptionsForm separated =
      optionsForm<ExportSeparatedValuesOptions>({offsetof(ExportSeparatedValuesOptions, fieldDelimiter)});
  static const FormatLibrary library({
      {0, textId::exportCommaSeparated, "csv", "text/csv", Records, makeSeparated<','>, &lines,
       askForValueLines},
      {1, textId::exportTabSeparated, "tsv", "text/tab-separated-values", Records, makeSeparated<'\t'>,
       &lines, askForValueLines},
      {2, textId::exportCharacterSeparated, "csv", "text/csv", Records, makeCharacterSeparated, &separated,
       askForSeparators},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
