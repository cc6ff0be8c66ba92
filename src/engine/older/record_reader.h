// The records that a report from before version 5 was last run with. With them it is shown without its
// database.
//
//   records   header   columns that are known before reading, then the values of formulas
//             records  presence bits and columns; what follows, their numbers and formulas, is not used
//   memos     length 4, bytes; a column holds 4 bytes, the place of its value
//   order     for each record in its order of reading the number of a stored one: thousands 2, rest 2
//
// Each of the three is a file in the compressed records of the report. Texts are of code page 1252.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/older/records.h"
#include "framework/base/date.h"
#include "report/fields/field_reference.h"
#include "values/field_type.h"

namespace vr {

class InputProgress;
class RDReportDefinition;

class SROldFormatRecordReader final : public QMObject {  // Also: LegacySavedData.
 public:
  explicit SROldFormatRecordReader(const older::ReportHeader& header) : header_(header) {}

  // ---- While the report is imported

  // The place of a column. Once it is known, other places are ignored. Also: AddFieldAssociation.
  void AddDatabaseField(RDFieldDefinition&, uint16_t presenceBit, uint16_t offset);
  // A formula that was evaluated before reading, with its type and length as the file has them: those of the
  // field change when it is compiled. Its value is never used, but has its room in the header.
  void AddEarlyFormula(RDFieldDefinition&, FieldType, uint16_t length);
  // Expands the three files from the compressed records that follow. Without the first one it answers
  // error::endOfFile, and for one that does not expand error::systemResourcesLow. No failure leaves a file.
  ErrorCode ReadBlocks(QMTLVFile&, InputProgress* = nullptr);
  // Call it when the report has all its fields. Data that do not fit their files, or lack a column in use,
  // answer error::notSupported: then the report does without them.
  ErrorCode Load(const RDReportDefinition&);

  // ---- Records. Failures answer error::savedRecordsNotRead or error::savedValueNotRead.

  struct Column {
    FieldReference field{nullptr, CountedAs::Nothing};
    uint16_t presenceBit = 0, offset = 0;
    FieldType type = FieldType::Unknown;
    uint16_t length = 0;  // that its value can have

    // The value's bytes in a record or in the header; nothing for null.
    std::optional<std::string_view> ValueIn(std::string_view record) const;
  };
  // Null for a field without a place, and for one whose type has changed.
  const Column* FindColumn(const RDFieldDefinition&) const;
  bool HasColumnsInUse(const RDReportDefinition&) const;

  uint32_t GetRecordCount() const { return header_.records; }
  DateTime GetReadingMoment() const { return {header_.readDay, header_.readSecond}; }
  // Reads what is known before the records. Also: ReadHeaderData.
  ErrorCode ReadHeader(std::string&);
  // Reads a record by its place in the order of reading. The bytes stay until the next call.
  ErrorCode ReadRecord(uint32_t number, std::string_view&);
  // The text or bytes to which the value of a memo or blob column refers. Also: ReadVarValue.
  ErrorCode ReadMemo(std::string_view reference, std::string&);

 private:
  struct EarlyFormula {
    FieldReference field{nullptr, CountedAs::Nothing};
    FieldType type;
    uint16_t length;
  };
  ErrorCode expand(QMTLVFile&, uint16_t tag, InputProgress*, std::unique_ptr<QMFileBase>&) const;
  bool findLengths(uint64_t fileLength);
  bool placeColumns(bool early);
  ErrorCode findRun(uint32_t number, uint32_t& stored, uint32_t& count);
  ErrorCode readBlock(uint32_t number);

  older::ReportHeader header_;
  std::vector<Column> columns_;
  std::unordered_map<const RDFieldDefinition*, size_t> columnOfField_;  // The field may have gone since.
  std::vector<EarlyFormula> earlyFormulas_;
  std::unique_ptr<QMFileBase> records_, memos_, order_;

  uint32_t firstRecord_ = 0, recordLength_ = 0;  // in the file of records
  std::string block_;                            // records that were read at once
  uint32_t blockStart_ = 0, blockCount_ = 0;     // in the order of reading
  std::vector<uint32_t> run_;                    // a part of the order
  uint32_t runStart_ = 0;
};

}  // namespace vr
