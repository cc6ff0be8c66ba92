// The archive in which older reports, the clipboard and undo keep objects (platform/object/archive.h), with
// codes in place of exceptions. Everything that an object stores itself in through SerializeEx is a
// QMArchive.
//
// An object may put part of its data beside the main stream: side stream 257 of "Contents" is the document's
// stream "Contents SS 257l".
#pragma once
#include <map>
#include <optional>

#include "framework/base/error.h"
#include "framework/files/file.h"
#include "platform/base/types.h"
#include "platform/object/archive.h"

namespace vr {

class QMDocBase;

class QMArchive : public CArchive {
 public:
  // With `textInMemory` texts keep all characters, for undo and clipboard; files have code page 1252.
  QMArchive(QMFileBase&, Mode, QMDocBase* = nullptr, bool textInMemory = false);
  ~QMArchive();
  // Closes the side streams too. Without this call, errors of what is not written yet are lost.
  ErrorCode Close();
  QMDocBase* GetDocument() const { return document_; }
  // The side stream with this id, opened on first use. Null when the document has none or its version knows
  // none (loading), or none can be made (storing).
  QMArchive* GetSlipStream(uint16_t id);

  ErrorCode WriteByte(uint8_t v) { return put(v); }
  ErrorCode WriteWord(uint16_t v) { return put(v); }
  ErrorCode WriteShort(int16_t v) { return put(v); }
  ErrorCode WriteDWord(uint32_t v) { return put(v); }
  ErrorCode WriteLong(int32_t v) { return put(v); }
  ErrorCode WriteDouble(double v) { return put(v); }
  ErrorCode WriteBool(int v) { return put(uint16_t(v)); }  // also enumerations
  ErrorCode WriteString(std::string_view);
  ErrorCode WriteOptionalString(const std::optional<std::string>&);
  ErrorCode WritePoint(Point);
  ErrorCode WriteSize(Size);
  ErrorCode WriteRect(const Rect&);
  ErrorCode WriteObject(const CObject*);
  ErrorCode WriteClass(const ArchivedClass&);

  ErrorCode ReadByte(uint8_t& v) { return take(v); }
  ErrorCode ReadWord(uint16_t& v) { return take(v); }
  ErrorCode ReadShort(int16_t& v) { return take(v); }
  ErrorCode ReadDWord(uint32_t& v) { return take(v); }
  ErrorCode ReadLong(int32_t& v) { return take(v); }
  ErrorCode ReadDouble(double& v) { return take(v); }
  ErrorCode ReadWordAsInt(int32_t&);  // with its sign
  ErrorCode ReadString(std::string&);
  ErrorCode ReadOptionalString(std::optional<std::string>&);  // stays as it is when none was stored
  ErrorCode ReadPoint(Point&);
  ErrorCode ReadSize(Size&);
  ErrorCode ReadRect(Rect&);
  ErrorCode ReadClass(const ArchivedClass*&);
  template <class T>
  ErrorCode ReadObject(std::unique_ptr<T>& out) {  // Reads a new object.
    return guarded([&] { out = ReadOwned<T>(); });
  }
  template <class T>
  ErrorCode ReadObjectReference(T*& out) {  // Reads a reference to an object that came before.
    return guarded([&] { out = ReadReference<T>(); });
  }
  template <class T>
  ErrorCode ReadBorrowedObject(T*& out) {  // Reads an object that came before, or whose owner comes later.
    return guarded([&] { out = ReadBorrowed<T>(); });
  }
  // The word that every object begins with. Others than those known answer error::unsupportedVersion.
  ErrorCode ReadVersion(std::initializer_list<uint16_t> known, uint16_t* found = nullptr);
  ErrorCode TransferVersion(uint16_t only) { return IsStoring() ? WriteWord(only) : ReadVersion({only}); }

 private:
  struct SlipStream;
  template <class T>
  ErrorCode put(T v) {
    return guarded([&] { Write(v); });
  }
  template <class T>
  ErrorCode take(T& v) {
    return guarded([&] { v = Read<T>(); });
  }
  std::unique_ptr<SlipStream> openSlipStream(uint16_t id);

  QMFileBase& file_;
  QMDocBase* document_;
  bool textInMemory_;
  std::map<uint16_t, std::unique_ptr<SlipStream>> slipStreams_;
};

// A list as its count and its items, of which some may be null. What was read before a failure stays in the
// list.
ErrorCode SerializeStrings(QMArchive&, QMStringArray&);
template <class T>
ErrorCode SerializeObjects(QMArchive& archive, QMOwnerArray<T>& list) {
  if (archive.IsStoring()) {
    if (auto e = archive.WriteLong(list.GetSize())) return e;
    for (auto& item : list)
      if (auto e = archive.WriteObject(item.get())) return e;
    return 0;
  }
  int32_t count = 0;
  if (auto e = archive.ReadLong(count)) return e;
  list.DeleteAll();
  for (; count > 0; --count) {
    std::unique_ptr<T> item;
    if (auto e = archive.ReadObject(item)) return e;
    if (auto e = guarded([&] { list.InsertAt(At{kNotFound}, std::move(item)); })) return e;  // at the end
  }
  return 0;
}

}  // namespace vr
