// The settings of a printer as they are stored. All numbers are little-endian, texts are in code page 1252
// and end with a 0 byte.
//
//     0  device name    32 bytes
//    32  specVersion    u16
//    34  driverVersion  u16
//    36  size           u16   of everything but the driver's bytes; 148 here, others in other files
//    38  driver's bytes u16   their count; they follow at `size`
//    40  fields         u32   a bit for each field that counts
//    44  13 numbers     i16   orientation ... collate
//    70  form name      32 bytes
//   102  logPixels      u16
//   104  9 numbers      u32   of displays and of colour management
//   140  reserved
#include "platform/base/text.h"
#include "platform/print/printer.h"

namespace vr {
namespace {

struct LongField {
  uint32_t bit;  // 0: a display's, which no printer takes over
  uint32_t DEVMODE::*value;
};
constexpr LongField kLongs[] = {
    {0, &DEVMODE::bitsPerPel},
    {0, &DEVMODE::pelsWidth},
    {0, &DEVMODE::pelsHeight},
    {0, &DEVMODE::displayFlags},
    {0, &DEVMODE::displayFrequency},
    {DM_ICMMETHOD, &DEVMODE::icmMethod},
    {DM_ICMINTENT, &DEVMODE::icmIntent},
    {DM_MEDIATYPE, &DEVMODE::mediaType},
    {DM_DITHERTYPE, &DEVMODE::ditherType},
};
constexpr size_t kNameLength = 32, kSmallest = 44;  // up to and with the fields' bits

template <typename T>
void put(std::string& to, T value) {
  for (size_t i = 0; i < sizeof(T); ++i) to += char(uint64_t(value) >> 8 * i);
}
void putName(std::string& to, std::string_view name) {
  std::string bytes = toCodePage(name).substr(0, kNameLength - 1);
  bytes.resize(kNameLength);
  to += bytes;
}

// Reads on; behind the end everything is 0.
struct Reader {
  std::string_view bytes;
  size_t at = 0;

  std::string_view take(size_t count) {
    std::string_view part = bytes.substr(std::min(at, bytes.size()), count);
    at += count;
    return part;
  }
  template <typename T>
  void get(T& value) {
    std::string_view part = take(sizeof(T));
    if (part.size() < sizeof(T)) return;  // a short, old form keeps the defaults
    uint64_t number = 0;
    for (size_t i = 0; i < sizeof(T); ++i) number |= uint64_t(uint8_t(part[i])) << 8 * i;
    value = T(number);
  }
  std::string name(size_t length) {  // the last byte is its end, whatever it holds
    std::string_view part = take(length).substr(0, length - 1);
    return fromCodePage(part.substr(0, part.find('\0')));
  }
};

}  // namespace

std::string DEVMODE::toBytes() const {
  const std::string_view extra = std::string_view(driverExtra).substr(0, UINT16_MAX);
  std::string to;
  putName(to, deviceName);
  put(to, specVersion);
  put(to, driverVersion);
  put(to, size);
  put(to, uint16_t(extra.size()));
  put(to, fields);
  for (auto& field : devModeFields) put(to, this->*field.value);
  putName(to, formName);
  put(to, logPixels);
  for (auto& field : kLongs) put(to, this->*field.value);
  to += reserved;
  to.resize(size);
  return to.append(extra);
}

std::optional<DEVMODE> DEVMODE::fromBytes(std::string_view bytes) {
  DEVMODE mode;
  uint16_t extra = 0;
  Reader in{bytes, kNameLength + 4};  // begins at `size`
  in.get(mode.size);
  in.get(extra);
  if (mode.size < kSmallest || size_t(mode.size) + extra > bytes.size()) return {};
  mode.driverExtra = bytes.substr(mode.size, extra);
  in = {bytes.substr(0, mode.size)};
  mode.deviceName = in.name(kNameLength);
  in.get(mode.specVersion);
  in.get(mode.driverVersion);
  in.take(4);  // `size` and the count of the driver's bytes, read above
  in.get(mode.fields);
  for (auto& field : devModeFields) in.get(mode.*field.value);
  mode.formName = in.name(kNameLength);
  in.get(mode.logPixels);
  for (auto& field : kLongs) in.get(mode.*field.value);
  mode.reserved = in.take(mode.size);
  mode.reserved.resize(mode.reserved.find_last_not_of('\0') + 1);
  return mode;
}

void DEVMODE::take(const DEVMODE& other) {
  for (auto& field : devModeFields)
    if (other.fields & field.bit) this->*field.value = other.*field.value;
  for (auto& field : kLongs)
    if (other.fields & field.bit) this->*field.value = other.*field.value;
  if (other.fields & DM_FORMNAME) formName = other.formName;
  fields |= other.fields;
}

// Three offsets from the start, to the driver, the device and the port, and whether it is the default printer
// (u16 each); then the texts. Spare bytes follow, as the dialogs that read it expect them.
std::string DEVNAMES::toBytes() const {
  constexpr size_t kSpare = 32;
  std::string head, texts;
  for (auto* name : {&driver, &device, &port}) {
    put(head, uint16_t(8 + texts.size()));
    texts += toCodePage(*name) + '\0';
  }
  put(head, uint16_t(isDefault));
  return head + texts + std::string(kSpare, '\0');
}

std::optional<DEVNAMES> DEVNAMES::fromBytes(std::string_view bytes) {
  if (bytes.size() < 8) return {};
  DEVNAMES names;
  Reader in{bytes};
  for (auto* name : {&names.driver, &names.device, &names.port}) {
    uint16_t offset = 0;
    in.get(offset);
    if (bytes.find('\0', offset) == bytes.npos) return {};
    *name = Reader{bytes, offset}.name(bytes.size());
  }
  uint16_t flags = 0;
  in.get(flags);
  names.isDefault = flags & 1;
  return names;
}

}  // namespace vr
