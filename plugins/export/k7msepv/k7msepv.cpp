// Separated values, as in RFC 4180:
//
//   12.5,"Smith, ""Joe""",2026-01-31   CR LF
//
// A null is nothing between two separators, an empty text is two quotes.
#include <algorithm>
#include <array>

#include "platform/base/text.h"
#include "plugins/export/common/data_dialog.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/table_job.h"
#include "plugins/export/k7msepv/separators_dialog.h"

namespace vr {
namespace {

struct Style {
  std::string separator = ",";
  std::string quote = "\"";
  bool quotesAllTexts = false;
};

class SeparatedValues : public TableJob {
 public:
  SeparatedValues(const ExportReportInfo& report, Style style, CellTexts texts)
      : TableJob(report), style_(std::move(style)), texts_(std::move(texts)) {
    for (const char c : style_.separator + style_.quote + "\r\n") isSpecial_[uint8_t(c)] = true;
  }

  void start() override { output_ = engineOutput(job(), 0); }
  void finish() override {
    TableJob::finish();
    output_->finish();
  }

 private:
  void writeValue(const TableColumn& column, const ExportValue& value) override {
    if (!isFirst_) output_->write(style_.separator);
    isFirst_ = false;
    if (value.isNull) return;
    const std::string_view text = texts_.textOf(job(), column, value);
    const bool isQuoted = text.empty() || (style_.quotesAllTexts && isText(column.type)) ||
                          std::ranges::any_of(text, [&](char c) { return isSpecial_[uint8_t(c)]; });
    if (isQuoted)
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
  const auto& options = request.options.as<ExportDataOptions>();
  return std::make_unique<SeparatedValues>(request.report, Style{.separator = {separator}},
                                           CellTexts(options));
}

// A client that names no character for texts gives a comma. That never works as one, so none is meant. One
// that is named stands around all texts.
std::unique_ptr<FormatJob> makeCharacterSeparated(const FormatJobRequest& request) {
  const auto& options = request.options.as<ExportSeparatedValuesOptions>();
  Style style;
  if (options.fieldDelimiter && *options.fieldDelimiter) style.separator = options.fieldDelimiter;
  if (options.stringDelimiter && options.stringDelimiter != ',') {
    style.quotesAllTexts = true;
    style.quote.clear();
    appendCharacter(style.quote, options.stringDelimiter);
  }
  if (style.separator.find(style.quote) != std::string::npos) style.quote = style.quote == "\"" ? "'" : "\"";
  return std::make_unique<SeparatedValues>(request.report, std::move(style), CellTexts(options));
}

}  // namespace

const FormatLibrary& formatLibrary() {
  using enum ExportFeed;
  static const OptionsForm data = optionsForm<ExportDataOptions>();
  static const OptionsForm separated =
      optionsForm<ExportSeparatedValuesOptions>({offsetof(ExportSeparatedValuesOptions, fieldDelimiter)});
  static const FormatLibrary library({
      {0, textId::exportCommaSeparated, "csv", "text/csv", Records, makeSeparated<','>, &data,
       askForDataOptions},
      {1, textId::exportTabSeparated, "tsv", "text/tab-separated-values", Records, makeSeparated<'\t'>, &data,
       askForDataOptions},
      {2, textId::exportCharacterSeparated, "csv", "text/csv", Records, makeCharacterSeparated, &separated,
       askForSeparators},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
