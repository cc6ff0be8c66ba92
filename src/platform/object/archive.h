// The class library's archive: numbers in little-endian, counted texts, objects with their classes, each
// once.
//
//   text      length, bytes in code page 1252; or FF FFFE, length, UTF-16
//   length    1 byte | FF 2 bytes | FF FFFF 4 bytes
//   count     2 bytes | FFFF 4 bytes
//   object    0                                     none
//             tag                                   one that came before
//             class, then what its Serialize wrote  a new one
//   class     FFFF schema (2) length (2) name       a new one
//             8000 | tag                            one that came before
//   tag       2 bytes | 7FFF 4 bytes, where a class sets the highest bit
//
// Objects and classes are numbered together from 1, as they come. Forged data throw CArchiveException with
// the cause, and never make it allocate more than there are bytes, or fill the stack.
#pragma once
#include <bit>
#include <cstring>
#include <memory>
#include <string>
#include <type_traits>

#include "platform/object/object.h"
#include "platform/system/file.h"

namespace vr {

class CArchive {
 public:
  enum Mode { store, load };
  // With `textInMemory` texts keep all characters (undo, clipboard); else they are stored in code page 1252.
  CArchive(CFile&, Mode, CObject* document = nullptr, bool textInMemory = false);
  ~CArchive();  // flushes; Close() first to learn of an error
  CArchive(const CArchive&) = delete;
  CArchive& operator=(const CArchive&) = delete;
  bool IsStoring() const { return mode_ == store; }
  bool IsLoading() const { return mode_ == load; }
  CObject* Document() const { return document_; }
  CFile& File() const { return file_; }  // stands at the archive's place after Flush
  void Flush();
  void Close() { Flush(); }

  void WriteBytes(const void* from, size_t size) {
    if (mode_ != store || size > size_t(end_ - next_)) return writeMore(from, size);
    memcpy(next_, from, size);
    next_ += size;
  }
  void ReadBytes(void* to, size_t size) {  // fewer bytes throw CArchiveException::endOfFile
    if (mode_ != load || size > size_t(end_ - next_)) return readMore(to, size);
    memcpy(to, next_, size);
    next_ += size;
  }
  size_t ReadSome(void*, size_t);  // as many as there are
  uint64_t BytesLeft();            // when loading; counts are checked against it
  template <class T>
  void Write(T v) {
    static_assert(std::is_arithmetic_v<T> && std::endian::native == std::endian::little);
    WriteBytes(&v, sizeof v);
  }
  template <class T>
  T Read() {
    static_assert(std::is_arithmetic_v<T>);
    if constexpr (std::is_same_v<T, bool>) {
      return Read<uint8_t>() != 0;  // no other byte may become a bool
    } else {
      T v;
      ReadBytes(&v, sizeof v);
      return v;
    }
  }
  void WriteCount(uint32_t);
  uint32_t ReadCount();  // never more than the bytes that are left
  void WriteString(std::string_view);
  std::string ReadString();

  void WriteObject(const CObject*);
  // A new object belongs to the caller; one that came before is only referred to. An object of another class
  // throws badClass. A caller that knows which of the two must come says so, since a forged file could make
  // an object die twice, or never: the other one throws badIndex.
  template <class T = CObject>
  T* ReadObject() {
    return readObject<T>(Any);
  }
  template <class T>
  std::unique_ptr<T> ReadOwned() {
    return std::unique_ptr<T>(readObject<T>(New));
  }
  template <class T>
  T* ReadReference() {
    return readObject<T>(Known);
  }
  // For objects that point at each other, where one may stand before its owner comes: the archive keeps it
  // until ReadOwned asks for it. What nobody asks for ends with the archive.
  template <class T>
  T* ReadBorrowed() {
    return readObject<T>(Borrowed);
  }
  void WriteClass(const ArchivedClass&);
  // Where an object that came before may stand, or none, `objectTag` gets its tag, and the answer is null.
  // Without `objectTag` that throws badIndex.
  const ArchivedClass* ReadClass(uint32_t* objectTag = nullptr);
  void MapObject(
      const CObject*);  // a reference to an object that the owner writes itself, such as the document

 private:
  struct Objects;
  enum Accept { Any, New, Known, Borrowed };
  template <class T>
  T* readObject(Accept accept) {
    return static_cast<T*>(readObjectOf([](CObject* o) -> void* { return dynamic_cast<T*>(o); }, accept));
  }
  void writeMore(const void*, size_t);
  void readMore(void*, size_t);
  bool fill();
  void writeTag(uint32_t number, bool isClass);
  void writeLength(size_t);
  uint32_t readLength(bool& wide);
  void* readObjectOf(void* (*cast)(CObject*), Accept);

  CFile& file_;
  Mode mode_;
  bool textInMemory_;
  CObject* document_;
  char *next_, *end_;  // storing: what is free of the buffer; loading: what is unread
  std::unique_ptr<char[]> buffer_;
  std::unique_ptr<Objects> objects_;
};

}  // namespace vr
