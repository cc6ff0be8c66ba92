// The class library's archive: numbers in little-endian, counted texts, objects with their classes, each once.
#pragma once
#include <bit>
#include <memory>
#include <string>
#include <type_traits>

#include "platform/object/object.h"
#include "platform/system/file.h"

namespace vr {

class CArchive {
 public:
  enum Mode { store, load };
  // textInMemory: texts keep all characters (undo, clipboard); else they are stored in code page 1252.
  CArchive(CFile&, Mode, CObject* document = nullptr, bool textInMemory = false);
  ~CArchive();  // flushes; Close() first to learn of an error
  CArchive(const CArchive&) = delete;
  CArchive& operator=(const CArchive&) = delete;
  bool IsStoring() const { return mode_ == store; }
  bool IsLoading() const { return mode_ == load; }
  CObject* Document() const { return document_; }
  CFile& File() const { return file_; }
  void Flush();
  void Close();

  void WriteBytes(const void*, size_t);
  void ReadBytes(void*, size_t);       // fewer bytes throw CArchiveException::endOfFile
  size_t ReadSome(void*, size_t);      // as many as there are
  uint64_t BytesLeft();                // when loading; counts are checked against it
  template <class T>
  void Write(T v) {
    static_assert(std::is_arithmetic_v<T> && std::endian::native == std::endian::little);
    WriteBytes(&v, sizeof v);
  }
  template <class T>
  T Read() {
    static_assert(std::is_arithmetic_v<T>);
    T v;
    ReadBytes(&v, sizeof v);
    return v;
  }
  void WriteCount(uint32_t);
  uint32_t ReadCount();                // never more than the bytes that are left
  void WriteString(std::string_view);
  std::string ReadString();

  void WriteObject(const CObject*);
  CObject* ReadObject();  // a new object belongs to the caller; one that was read before is only referred to
  template <class T>
  T* ReadObject() {       // an object of another class throws badClass
    return static_cast<T*>(readObjectOf(
        [](CObject* o) -> void* { return dynamic_cast<T*>(o); }));
  }
  void WriteClass(const ArchivedClass&);
  const ArchivedClass* ReadClass(uint32_t* objectTag = nullptr);
  void MapObject(const CObject*);      // a reference to an object that the owner writes itself, such as the document
  uint32_t objectSchema();             // of the object that is being read, for versionedSchema; asked once

 private:
  struct State;
  void* readObjectOf(void* (*cast)(CObject*));
  CFile& file_;
  Mode mode_;
  CObject* document_;
  std::unique_ptr<State> state_;
};

}  // namespace vr
