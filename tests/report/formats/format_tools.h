// Formats on their way through formulas and stored forms.
#pragma once
#include <doctest/doctest.h>

#include "framework/draw/font_manager.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "support/hex.h"
#include "support/test_report.h"

namespace vr {

using Writer = std::function<ErrorCode(QMTSLVStream&)>;

// Adds to the test report what formats need: makers of formulas, resolving for a row, and trips
// through records and archives. The trips are built from small functions that write to a stream,
// so a test can pass on, shorten or combine them.
struct FormatReport : TestReport {
  // Names the amount as the formula's field, which gives CurrentFieldValue its meaning. The makers
  // of flags and texts below do not, so their formulas should not use it.
  RDFormulaFieldDefinition* number(std::string text) {
    return conditional(kNumberAttribute, std::move(text), &field("Orders.Amount"));
  }
  RDFormulaFieldDefinition* flag(std::string text) { return conditional(kFlagAttribute, std::move(text)); }
  RDFormulaFieldDefinition* text(std::string text) { return conditional(kTextAttribute, std::move(text)); }
  LogicalFont* font(FontKey key = {.face = "Arial", .size = 210}) {
    return definition().GetFontManager()->GetFont(key);
  }

  // CurrentFieldValue is the row's amount: 120.50, 80.00, -15.25.
  template <class Format, class... Type>
  auto tryResolve(const Format& format, size_t row, ErrorCode& failure, Type... type) {
    const auto record = reader(row);
    Ref<DSDataValue> shown;
    must(record->GetValue(field("Orders.Amount"), RecordSlot::Current, shown));
    // Starts from the stored values, which Evaluate replaces only if a formula calls for it. On
    // failure it must leave null, as the check below demands. `type` is empty for a format of one
    // kind and a FieldType for a whole field format.
    auto result = format.values();
    failure = format.Evaluate({record.get(), shown.get()}, type..., result);
    CHECK(bool(failure) == !result);
    return result;
  }
  template <class Format, class... Type>
  auto resolve(const Format& format, size_t row = 0, Type... type) {
    ErrorCode failure;
    auto result = tryResolve(format, row, failure, type...);
    REQUIRE(failure == 0);
    return result;
  }
  template <class Format>
  bool givesBadResult(const Format& format) {
    ErrorCode failure;
    tryResolve(format, 0, failure);
    // Other errors count as false, so a test cannot pass because of an unrelated failure.
    return failure && QMMakeCurrentError(failure)->HasCode(28931);
  }

  // ---- Records
  template <class Format>
  static Writer saving(Format& format) {
    // Holds the format by reference and saves it when the writer is called: the format must still
    // exist then, and later changes to it are written.
    return [&](QMTSLVStream& stream) {
      return format.SaveTSLV(stream);
    };
  }
  template <class Format>
  ErrorCode readInto(Format& format, const Writer& writer) {
    // The bytes are complete before reading begins, so one format can be both source and target.
    std::string bytes;
    must(write(bytes, writer));
    return read(bytes, [&](QMTSLVStream& stream) { return format.ReadTSLV(stream); });
  }
  // "234 241 235", or with `inside` the value of the record that lies so deep at the start.
  std::string records(const Writer& writer, int inside = 0) {
    std::string bytes, found;
    must(write(bytes, writer));
    must(read(bytes, [&](QMTSLVStream& stream) {
      uint16_t tag, version;
      uint32_t length;
      // Each header read steps into a record, so after the loop `length` is that of the innermost
      // one, and its value comes next in the stream.
      for (int depth = 0; depth < inside; ++depth) must(stream.ReadRecordHeader(tag, version, length));
      if (inside) {
        found.resize(length);
        must(stream.ReadBytes(found.data(), length));
        found = hexOf(found);
        return ErrorCode{};
      }
      // Ends at the closing tag 101 or when no header can be read. EndReadRecord skips whatever
      // the record holds, so nested tags are not listed.
      for (; !stream.ReadRecordHeader(tag, version, length) && tag != 101; must(stream.EndReadRecord()))
        found += (found.empty() ? "" : " ") + std::to_string(tag);
      return ErrorCode{};
    }));
    return found;
  }
  // A format's record as an earlier version wrote it: its values but for the last bytes, and no formulas.
  Writer shortened(const Writer& whole, uint16_t valuesTag, size_t missingBytes, int references) {
    // Taken now and not in the writer, so the result stays the same if the format is later
    // overwritten. Two deep, because the values lie in a record of their own inside the format's.
    std::string values = bytesOfHex(records(whole, 2));
    values.resize(values.size() - missingBytes);
    return [=, this](QMTSLVStream& stream) {
      must(stream.BeginRecord(valuesTag + 1, 0x700, 2));
      must(stream.BeginRecord(valuesTag, 0x700, 2));
      must(stream.WriteBytes(values.data(), values.size()));
      must(stream.EndRecord());
      // An empty reference for each attribute that could have a formula. The number must match
      // what the reader expects for that length of values.
      for (int i = 0; i < references; ++i) must(fields().SaveFieldReferenceTSLV(nullptr, stream));
      return stream.EndRecord();
    };
  }

  // ---- Archives
  template <class Write>
  std::string archived(Write writeTo) {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, &document(), true);
    must(writeTo(archive));
    // The archive buffers what is written, so it must be closed before the file's bytes are taken.
    must(archive.Close());
    return file.GetBytes();
  }
  template <class Read>
  ErrorCode fromArchive(std::string bytes, Read readFrom, bool inMemory = false) {
    QMMemFile file(std::move(bytes));
    QMArchive archive(file, CArchive::load, &document(), inMemory);
    return readFrom(archive);
  }
  template <class Format>
  ErrorCode readOlder(Format& format, const std::string& hex, size_t noFormulas = 0) {
    // An absent formula takes two zero bytes in an archive, appended here to keep them out of the
    // tests' hex.
    return fromArchive(bytesOfHex(hex) + std::string(2 * noFormulas, '\0'),
                       [&](QMArchive& archive) { return format.SerializeEx(archive); });
  }
  template <class Format>
  void copyThroughMemory(const Format& from, Format& to) {
    // Reads with `inMemory` set, matching the last argument with which archived() writes; the
    // older stored forms are read without it.
    must(fromArchive(
        archived([&](QMArchive& archive) { return from.WriteArchive(archive); }),
        [&](QMArchive& archive) { return to.ReadArchive(archive, definition()); }, true));
  }
};

}  // namespace vr
