// The rows of a report as a binary worksheet, of three generations. A file is a run of records: a type and
// the length of what follows, 16 bits each. Numbers are little-endian; rows, columns and sheets count from 0.
//
//             first and second                           third
//   begin     0x00 version                               0x00 version, 4, range, 0, character set, 0
//   range     0x06 column, row, last column, last row         (row, sheet, column, last row, sheet, column)
//   width     0x08 column, characters                    0x07 sheet, 0, 0, column, characters
//   whole     0x0D format, column, row, 16 bits
//   number    0x0E format, column, row, 64 bits          0x17 row, sheet, column, 80 bits
//   text      0x0F format, column, row, text             0x16 row, sheet, column, text
//   formats                                              0x13 sheet, 0, row, then 32 bits for each column
//   end       0x01                                       0x01
//
// A text begins with ' at the left, ^ in the middle or " at the right, and ends with a zero. Plain numbers in
// this list are always the same; the 4 belongs to the version.
#include <cmath>

#include "model/enums.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/sheet_units.h"
#include "plugins/export/common/table_job.h"
#include "plugins/export/k7mwks/sheet_letters.h"

namespace vr {
namespace {

constexpr uint32_t kRowsOfSheet = 8192, kMostColumns = 256;
constexpr double kLastDay = 73'050;  // the last one of 2099

struct Generation {
  uint16_t version;
  uint32_t mostRows;   // on all sheets
  size_t longestText;  // of a cell, in bytes
  bool showsTimes;     // The first one has formats for dates alone.
};
constexpr Generation kGenerations[] = {  // by the number of the format
    {0x0404, kRowsOfSheet, 238, false},
    {0x0406, kRowsOfSheet, 238, true},
    {0x1000, 256 * kRowsOfSheet, 510, true}};

enum CellFormat : uint8_t { DayMonthYear = 0xF2, HourMinuteSecond = 0xF7, Usual = 0xFF };

// In the resources. The names are those of the formats.
enum Text : uint32_t { FirstName = 50460, SecondName, ThirdName, TooManyRows };

template <class... Numbers>
std::string packed(Numbers... numbers) {
  std::string bytes;
  (appendNumber<Numbers>(bytes, numbers), ...);
  return bytes;
}

// For the current record. A text is aligned by its paragraphs, which only the design's record tells.
char alignmentSign(const ExportJobInfo& job, const ExportReportObjectInfo& object) {
  const ExportObjectFormat* format = object.format;
  if (object.kind == ExportObjectKind::Field && (format->alignment.formula || format->changedByClient))
    expectDone(job.GetObjectFormat(job.context, &object, &format));
  switch (format->alignment.value) {
    case vrHorCenterAlign: return '^';
    case vrRightAlign: return '"';
    default: return '\'';
  }
}

// Widths are in characters.
std::vector<uint8_t> widthsOf(const std::vector<TableColumn>& columns) {
  constexpr double kUsual = 9, kForMoments = 12, kWidest = 72;
  constexpr size_t kFewest = 3;  // Readers refuse a file of less than five records.
  std::vector<uint8_t> widths;
  for (const TableColumn& column : columns)
    widths.push_back(uint8_t(std::clamp(column.object->width / kTwipsPerCharacter,
                                        isMoment(column.type) ? kForMoments : 1, kWidest)));
  widths.resize(std::clamp<size_t>(widths.size(), kFewest, kMostColumns), kUsual);
  return widths;
}

class Worksheet : public TableJob {
 public:
  explicit Worksheet(const FormatJobRequest& request)
      : TableJob(request.report), generation_(kGenerations[request.formatId]) {}

  void start() override {
    output_ = engineOutput(job(), /*file=*/0);
    begin(generation_.version);
    writeWidths(0);
  }
  void finish() override {
    TableJob::finish();
    const uint32_t lastRow = std::max(rows_, 1u) - 1, lastColumn = std::max(mostCells_, 1u) - 1;
    for (uint32_t sheet = 1; sheet <= lastRow / kRowsOfSheet; ++sheet) writeWidths(uint8_t(sheet));
    write(0x01, {});
    writeRange(*output_, lastRow, lastColumn);
    output_->finish();
  }

 protected:
  virtual void begin(uint16_t version) = 0;  // with room for the range, which is known in the end
  virtual void writeRange(FormatOutput&, uint32_t lastRow, uint32_t lastColumn) = 0;
  virtual void writeWidth(uint8_t sheet, uint8_t column, uint8_t characters) = 0;
  // Writes a number into the current cell.
  virtual void writeNumber(double, CellFormat) = 0;
  virtual void writeText(const std::string& withSignAndEnd) = 0;
  void endRow() override {
    ++rows_;
    mostCells_ = std::max(mostCells_, std::exchange(cells_, 0));
  }

  void write(uint16_t type, const std::string& body) {
    output_->write(packed(type, uint16_t(body.size())));
    output_->write(body);
  }
  uint32_t row() const { return rows_; }  // through all sheets
  uint8_t column() const { return uint8_t(cells_); }

 private:
  void writeWidths(uint8_t sheet) {
    for (size_t i = 0; i < widths_.size(); ++i) writeWidth(sheet, uint8_t(i), widths_[i]);
  }

  void writeValue(const TableColumn& column, const ExportValue& value) override {
    if (rows_ == generation_.mostRows) throw ExportFailure(TooManyRows, {rows_});
    if (cells_ == kMostColumns) refuseColumnsBeyond(kMostColumns);
    if (!value.isNull) writeCell(column, value);
    ++cells_;
  }
  void writeCell(const TableColumn& column, const ExportValue& value) {
    if (isMoment(value.type)) return writeMoment(column, value);
    if (isText(value.type)) return writeLine(column, {value.text ? value.text : "", value.length});
    if (!value.bytes && std::isfinite(value.number)) writeNumber(value.number, Usual);
  }
  // No format shows both a date and a time; so both together are a text.
  void writeMoment(const TableColumn& column, ExportValue moment) {
    if (!moment.month) moment.type = ExportValueType::Time;
    const bool isTime = moment.type == ExportValueType::Time;
    if (isTime ? generation_.showsTimes : !moment.seconds)
      if (const auto serial = daySerialOf(moment); serial && *serial <= kLastDay)
        return writeNumber(*serial, isTime ? HourMinuteSecond : DayMonthYear);
    std::string text;
    appendPlain(text, moment);
    writeLine(column, text);
  }
  void writeLine(const TableColumn& column, std::string_view text) {
    const std::string line = inOneLine(text), bytes = letters_.bytesOf(line);
    if (bytes.empty()) return;
    if (bytes.size() > generation_.longestText) refuseLongText(line, generation_.longestText);
    writeText(alignmentSign(job(), *column.object) + bytes + '\0');
  }

  const Generation& generation_;
  const std::vector<uint8_t> widths_ = widthsOf(columns());
  const SheetLetters letters_;
  std::unique_ptr<FormatOutput> output_;
  uint32_t rows_ = 0;
  uint32_t cells_ = 0, mostCells_ = 0;  // of this row, and of the longest
};

class SingleSheet : public Worksheet {  // of the first and the second generation
 public:
  using Worksheet::Worksheet;

 private:
  static constexpr uint64_t kRangeAt = 10;  // behind the first record, and the second one's type and length

  void begin(uint16_t version) override {
    write(0x00, packed(version));
    write(0x06, std::string(8, '\0'));
  }
  void writeRange(FormatOutput& output, uint32_t lastRow, uint32_t lastColumn) override {
    output.writeAt(kRangeAt, packed(uint32_t(0), uint16_t(lastColumn), uint16_t(lastRow)));
  }
  void writeWidth(uint8_t, uint8_t column, uint8_t characters) override {
    write(0x08, packed(uint16_t(column), characters));
  }
  void writeNumber(double value, CellFormat format) override {
    if (format == Usual && std::abs(value) <= INT16_MAX && std::trunc(value) == value)
      write(0x0D, place(format) + packed(int16_t(value)));
    else
      write(0x0E, place(format) + packed(value));
  }
  void writeText(const std::string& text) override { write(0x0F, place(Usual) + text); }
  std::string place(CellFormat format) const { return packed(format, uint16_t(column()), uint16_t(row())); }
};

std::string in80Bits(double value) {
  constexpr int kBias = 16'382;  // one less than the format's, since frexp answers digits below 1
  int exponent = 0;
  const auto digits = uint64_t(std::ldexp(std::frexp(std::abs(value), &exponent), 64));
  const int sign = std::signbit(value) ? 0x8000 : 0;
  return packed(digits, uint16_t(digits ? sign | (exponent + kBias) : 0));
}

class StackedSheets : public Worksheet {  // of the third generation; a full sheet goes on in the next
 public:
  using Worksheet::Worksheet;

 private:
  static constexpr uint64_t kRangeAt = 8;      // behind the record's type and length, the version and the 4
  static constexpr uint8_t kCharacterSet = 1;  // code page 850

  void begin(uint16_t version) override {
    // The first zeros are 8 bytes for the range, and 4 that are always 0.
    write(0x00,
          packed(version, uint16_t(4)) + std::string(12, '\0') + char(kCharacterSet) + std::string(9, '\0'));
  }
  void writeRange(FormatOutput& output, uint32_t lastRow, uint32_t lastColumn) override {
    const uint32_t longest = std::min(lastRow, kRowsOfSheet - 1);  // of all sheets
    output.writeAt(kRangeAt, packed(uint32_t(0), uint16_t(longest), uint8_t(lastRow / kRowsOfSheet),
                                    uint8_t(lastColumn)));
  }
  void writeWidth(uint8_t sheet, uint8_t column, uint8_t characters) override {
    write(0x07, packed(sheet, uint8_t(0), uint16_t(0), column, characters));
  }
  void writeNumber(double value, CellFormat format) override {
    write(0x17, place() + in80Bits(value));
    if (format == Usual) return;
    while (formats_.size() < column() * sizeof(uint32_t)) formats_ += packed(uint32_t(Usual));
    formats_ += packed(uint32_t(format));
  }
  void writeText(const std::string& text) override { write(0x16, place() + text); }
  void endRow() override {
    if (!formats_.empty())
      write(0x13,
            packed(uint8_t(row() / kRowsOfSheet), uint8_t(0), uint16_t(row() % kRowsOfSheet)) + formats_);
    formats_.clear();
    Worksheet::endRow();
  }
  std::string place() const {
    return packed(uint16_t(row() % kRowsOfSheet), uint8_t(row() / kRowsOfSheet), column());
  }

  std::string formats_;  // of the row's columns, up to the last that has one of its own
};

}  // namespace

const FormatLibrary& formatLibrary() {
  static constexpr char kMimeType[] = "application/wk1";
  static const FormatLibrary library({
      {0, FirstName, "wks", kMimeType, ExportFeed::Records, makeFormatJob<SingleSheet>},
      {1, SecondName, "wk1", kMimeType, ExportFeed::Records, makeFormatJob<SingleSheet>},
      {2, ThirdName, "wk3", kMimeType, ExportFeed::Records, makeFormatJob<StackedSheets>},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
