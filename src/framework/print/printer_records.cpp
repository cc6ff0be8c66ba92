// Printers as reports store them. The settings have their own form (dev_mode.cpp).
//
// Records:
//   head       by its kind   whether settings follow (short); of a specific printer: driver, device, port
//   settings   record 7
//   end        by its kind   empty
//
// In an archive:
//   version, whether settings follow (word), the settings
//   of a printer with a name: a version again; of a specific printer: driver, device, port
#include "framework/objects/record_form.h"
#include "framework/print/printer.h"

namespace vr {
namespace {

// Stores printers and reads them back, as tagged records or in an archive. The same transfer
// methods serve both directions: the sink knows whether it stores or loads, so the order of fields
// is laid down once. For records, saving picks a row of the kinds table by asking the printer what
// it is, while loading picks it by the head's tag and makes the object from it. Names and settings
// are both in place before a loaded printer adopts its names.
constexpr uint16_t kRecordVersion = 0x700, kArchiveVersion = 0x500;

template <class T>
std::unique_ptr<Printer> make() {
  return std::make_unique<T>();
}

struct Kind {
  uint16_t headTag, endTag;
  uint8_t lengthSize;
  std::unique_ptr<Printer> (*make)();
};
// A specific printer's head holds three texts and may pass 255 bytes, so its length takes two
// bytes; the other heads hold just the flag.
constexpr Kind kDefault{1, 2, 1, make<DefaultPrinter>}, kSpecific{3, 4, 2, make<SpecificPrinter>},
    kNone{5, 6, 1, make<UnPrinter>};
constexpr Kind kKinds[] = {kDefault, kSpecific, kNone};

ErrorCode transferEnd(FieldSink& sink, const Kind& kind) {
  if (auto e = sink.Begin(kind.endTag, kRecordVersion, 0)) return e;
  return sink.End();
}

}  // namespace

ErrorCode Printer::transferSettings(FieldSink& sink, bool present) {
  // Storing relies on the caller passing present as devMode_.has_value(), since the settings are
  // dereferenced here.
  if (sink.IsStoring()) return present ? TransferDevMode(sink, *devMode_) : ErrorCode();
  devMode_.reset();
  if (!present) return 0;
  // Read into a local, so that a failure halfway leaves no settings rather than half of them.
  DEVMODE loaded;
  if (auto e = TransferDevMode(sink, loaded)) return e;
  devMode_ = std::move(loaded);
  return 0;
}

ErrorCode SpecificPrinter::transferNames(FieldSink& sink) {
  for (std::string* name : {&names_.driver, &names_.device, &names_.port})
    if (auto e = sink.Text(*name)) return e;
  return 0;
}

// ---- Records

// Begins within the head record, and ends it.
ErrorCode Printer::transferHeadAndSettings(FieldSink& sink) {
  // When loading, this first value is overwritten by the stored flag, which must outlive the head
  // because the settings come after it.
  bool hasSettings = devMode_.has_value();
  if (auto e = TransferValue(sink, hasSettings, As::Short)) return e;
  if (auto e = transferNames(sink)) return e;
  if (auto e = sink.End()) return e;
  return transferSettings(sink, hasSettings);
}

ErrorCode Printer::SaveTSLV(QMTSLVStream& stream) {
  // The default kind is asked first because a DefaultPrinter also answers true to IsNamedPrinter,
  // and would otherwise get head tag 3 instead of 1.
  const Kind& kind = IsDefaultPrinter() ? kDefault : IsNamedPrinter() ? kSpecific : kNone;
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kind.headTag, kRecordVersion, kind.lengthSize)) return e;
  if (auto e = transferHeadAndSettings(sink)) return e;
  return transferEnd(sink, kind);
}

ErrorCode LoadPrinterFromStream(QMTSLVStream& stream, std::unique_ptr<Printer>& result) {
  result.reset();
  uint16_t tag = 0, version = 0;
  uint32_t length = 0;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  const Kind* kind = std::ranges::find(kKinds, tag, &Kind::headTag);
  if (kind == std::end(kKinds)) return QMSetError(error::notSupported);
  // Older versions pass: 0x6FF is read, 0x701 is refused.
  if (version > kRecordVersion) return QMSetError(error::unsupportedVersion);

  std::unique_ptr<Printer> printer = kind->make();
  FieldSink sink(stream, false);
  // No Begin here: the header is already read, as its tag had to choose the class.
  if (auto e = printer->transferHeadAndSettings(sink)) return e;
  printer->adoptLoadedNames();
  if (auto e = transferEnd(sink, *kind)) return e;
  // Handed over only once the end record has been read, so every earlier return leaves the result
  // null.
  result = std::move(printer);
  return 0;
}

// ---- Archives

ErrorCode Printer::SerializeEx(QMArchive& archive) {
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  FieldSink sink(archive);
  bool hasSettings = devMode_.has_value();
  if (auto e = TransferValue(sink, hasSettings, As::Word)) return e;
  return transferSettings(sink, hasSettings);
}

// A DefaultPrinter comes through here too: it has the second version, but its transferNames adds
// no names.
ErrorCode SpecificPrinter::SerializeEx(QMArchive& archive) {
  if (auto e = Printer::SerializeEx(archive)) return e;
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  FieldSink sink(archive);
  if (auto e = transferNames(sink)) return e;
  if (archive.IsLoading()) adoptLoadedNames();
  return 0;
}

ErrorCode ReadPrinterObject(QMArchive& archive, std::unique_ptr<Printer>& result) {
  result.reset();
  return archive.ReadObject(result);
}

void registerPrinterClasses() {
  static constexpr ArchivedClass kClasses[] = {
      archived<Printer>("Printer"),
      archived<SpecificPrinter>("SpecificPrinter"),
      archived<DefaultPrinter>("DefaultPrinter"),
      archived<UnPrinter>("UnPrinter"),
  };
  registerArchivedClasses(kClasses);
}

}  // namespace vr
