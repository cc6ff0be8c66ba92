/*
 * Moves numbers, texts and whole graphs of objects between memory and a file through one buffer,
 * of which next_ and end_ mark the part still to be used. Objects and classes share one sequence
 * of numbers, which the writing side keeps by address and the reading side by position. Both sides
 * must hand out numbers at the same moments, or later references point at the wrong thing.
 * WriteObject and readObjectOf call Serialize with the archive itself, so they run within one
 * another for nested objects.
 */
#include "platform/object/archive.h"

#include <pthread.h>

#include "platform/base/text.h"

namespace vr {
namespace {

constexpr size_t kBufferSize = 16384;
// A class numbered 0x7FFF would give 0xFFFF with its bit set, the sign of a new class. So short
// tags end at 0x7FFE, and 0x7FFF announces a long one.
constexpr uint16_t kNewClass = 0xFFFF, kClassBit = 0x8000, kLongTag = 0x7FFF;
constexpr uint32_t kLongClassBit = 0x80000000, kLastNumber = 0x3FFFFFFE;
constexpr uint16_t kWide = 0xFFFE;  // in place of a length: UTF-16 follows

bool isAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < 0x80; });
}

// Objects are read and written within one another. Half of the thread's stack may go into that; the rest is
// for those who use and free what was read.
void checkStack() {
  // Worked out once for each thread. The stack grows towards lower addresses, so a frame below the
  // middle has used up half. If the attributes cannot be had, the limit is null and the check lets
  // everything pass.
  static thread_local const char* limit = [] {
    pthread_attr_t attributes;
    void* lowest = nullptr;
    size_t size = 0;
    if (!pthread_getattr_np(pthread_self(), &attributes)) {
      pthread_attr_getstack(&attributes, &lowest, &size);
      pthread_attr_destroy(&attributes);
    }
    return static_cast<const char*>(lowest) + size / 2;
  }();
  if (static_cast<const char*>(__builtin_frame_address(0)) < limit)
    throw CArchiveException(CArchiveException::genericException);
}

}  // namespace

struct CArchive::Objects {
  using Cast = void* (*)(CObject*);
  struct Loaded {
    CObject* object;  // null: a class, or an object that could not be read
    const ArchivedClass* row;
    const ArchivedClass* madeAs;  // the class of an object, unless its owner reads it
  };
  // Keyed by address: an object must stay alive until storing ends, or a new one in its place
  // would be written as a reference to the old.
  std::unordered_map<const void*, uint32_t> stored;      // objects and rows of classes
  std::vector<Loaded> loaded{{}};                        // number 0 is no object
  std::map<size_t, std::unique_ptr<CObject>> unclaimed;  // by number: borrowed, and without an owner so far
  // Answers already found, so that a class makes one object to ask for each kind of cast, however
  // many references come.
  std::map<std::pair<const ArchivedClass*, Cast>, bool> fits;
  uint32_t lastStored = 0;
  size_t claims = 0;  // how many of `unclaimed` have found their owner

  void store(const void* key) {
    if (lastStored >= kLastNumber) throw CArchiveException(CArchiveException::badIndex);
    stored[key] = ++lastStored;
  }
  size_t load(Loaded one) {
    if (loaded.size() > kLastNumber) throw CArchiveException(CArchiveException::badIndex);
    loaded.push_back(one);
    return loaded.size() - 1;
  }
  // Readers copy values, such as formats, and drop the objects. Only a damaged archive refers to one of these
  // again, as if it were something else. So its class is asked, not the object, which may be gone.
  void* known(size_t tag, Cast cast) {
    const Loaded& one = loaded[tag];
    // Objects that came through MapObject have no madeAs and are asked themselves.
    if (one.madeAs) {
      const auto [fit, isNew] = fits.try_emplace({one.madeAs, cast});
      if (isNew) fit->second = cast(std::unique_ptr<CObject>(one.madeAs->create()).get());
      if (!fit->second) return nullptr;
    }
    return cast(one.object);
  }
};

CArchive::CArchive(CFile& file, Mode mode, CObject* document, bool textInMemory)
    : file_(file),
      mode_(mode),
      textInMemory_(textInMemory),
      document_(document),
      buffer_(std::make_unique_for_overwrite<char[]>(kBufferSize)),
      objects_(std::make_unique<Objects>()) {
  // Set here and not in the list above, because buffer_ is declared after both and does not exist
  // until then. When loading, the buffer starts empty and the first read fills it.
  next_ = buffer_.get();
  end_ = mode == store ? next_ + kBufferSize : next_;
}

CArchive::~CArchive() {
  try {
    // An exception that left a destructor would end the program, so a failed write goes unnoticed
    // here.
    Flush();
  } catch (...) {
  }
}

void CArchive::Flush() {
  char* start = buffer_.get();
  if (mode_ == store) {
    // First: what cannot be written is not tried again.
    size_t size = size_t(std::exchange(next_, start) - start);
    if (size) file_.Write(start, size);
  } else if (int64_t unread = end_ - next_) {
    // Of 16384 bytes read with 100 used, the file goes back by 16284, to the place the archive has
    // reached.
    next_ = end_ = start;
    file_.Seek(-unread, CFile::current);
  }
}

void CArchive::writeMore(const void* from, size_t size) {
  if (mode_ != store) throw CArchiveException(CArchiveException::readOnly);
  // What is buffered must reach the file before a large block that goes around the buffer, or the
  // order would change.
  Flush();
  if (size >= kBufferSize) return file_.Write(from, size);
  memcpy(next_, from, size);
  next_ += size;
}

// Call it only when the buffer is used up, since unread bytes would be lost. False means the end
// of the file.
bool CArchive::fill() {
  next_ = end_ = buffer_.get();
  end_ += file_.Read(next_, kBufferSize);
  return next_ != end_;
}

void CArchive::readMore(void* to, size_t size) {
  if (mode_ != load) throw CArchiveException(CArchiveException::writeOnly);
  if (ReadSome(to, size) != size) throw CArchiveException(CArchiveException::endOfFile);
}

size_t CArchive::ReadSome(void* to, size_t size) {
  if (mode_ != load) throw CArchiveException(CArchiveException::writeOnly);
  char* place = static_cast<char*>(to);
  size_t got = 0;
  while (got < size) {
    // A request for 40000 bytes with 100 in the buffer takes those, then reads 39900 straight into
    // place. If 30000 come, the other 9900 are fewer than a buffer holds and go through it.
    if (next_ == end_ && size - got >= kBufferSize) {
      size_t read = file_.Read(place + got, size - got);
      if (!read) break;
      got += read;
      continue;
    }
    if (next_ == end_ && !fill()) break;
    size_t part = std::min(size - got, size_t(end_ - next_));
    memcpy(place + got, next_, part);
    next_ += part;
    got += part;
  }
  return got;
}

uint64_t CArchive::BytesLeft() {
  if (mode_ != load) throw CArchiveException(CArchiveException::writeOnly);
  // The file already stands behind what is buffered, so the unread part is added. A position
  // beyond the end counts as nothing left, where the subtraction would wrap around.
  uint64_t length = file_.GetLength(), position = file_.GetPosition();
  return uint64_t(end_ - next_) + (length > position ? length - position : 0);
}

void CArchive::WriteCount(uint32_t count) {
  if (count < 0xFFFF) return Write(uint16_t(count));
  Write(uint16_t(0xFFFF));
  Write(count);
}

uint32_t CArchive::ReadCount() {
  uint32_t count = Read<uint16_t>();
  if (count == 0xFFFF) count = Read<uint32_t>();
  // This supposes that each counted item takes at least one byte. The buffer is compared first,
  // which spares asking the file.
  if (count > size_t(end_ - next_) && count > BytesLeft())
    throw CArchiveException(CArchiveException::endOfFile);
  return count;
}

// 254 takes one byte, 255 takes FF and two more. 65534 already needs the four byte form, because
// FFFE marks wide text.
void CArchive::writeLength(size_t length) {
  if (length < 0xFF) return Write(uint8_t(length));
  Write(uint8_t(0xFF));
  if (length < kWide) return Write(uint16_t(length));
  if (length > UINT32_MAX) throw CArchiveException(CArchiveException::genericException);
  Write(uint16_t(0xFFFF));
  Write(uint32_t(length));
}

uint32_t CArchive::readLength(bool& wide) {
  uint32_t length = Read<uint8_t>();
  if (length < 0xFF) return length;
  length = Read<uint16_t>();
  // With `wide` already set, FFFE is taken as a plain length, so a row of markers cannot make this
  // call itself again and again.
  if (length == kWide && !wide) {
    wide = true;
    return readLength(wide);
  }
  return length == 0xFFFF ? Read<uint32_t>() : length;
}

void CArchive::WriteString(std::string_view text) {
  std::string converted;
  if (!isAscii(text)) {
    converted = toCodePage(text);
    // Converting back and comparing shows whether the code page lost a character; only then is the
    // text written as UTF-16, its length counted in units of two bytes.
    if (textInMemory_ && fromCodePage(converted) != text) {
      std::u16string units = toUtf16(text);
      Write(uint8_t(0xFF));
      Write(kWide);
      writeLength(units.size());
      return WriteBytes(units.data(), units.size() * sizeof units[0]);
    }
    text = converted;
  }
  writeLength(text.size());
  WriteBytes(text.data(), text.size());
}

std::string CArchive::ReadString() {
  bool wide = false;
  // 64 bits, because twice a 32-bit length may not fit into 32. The size is checked before the
  // string is allocated.
  uint64_t length = readLength(wide);
  uint64_t size = wide ? length * 2 : length;
  if (size > size_t(end_ - next_) && size > BytesLeft())
    throw CArchiveException(CArchiveException::endOfFile);
  if (wide) {
    std::u16string units(length, 0);
    ReadBytes(units.data(), size);
    return fromUtf16(units);
  }
  std::string bytes(length, 0);
  ReadBytes(bytes.data(), size);
  return isAscii(bytes) ? bytes : fromCodePage(bytes);
}

void CArchive::writeTag(uint32_t number, bool isClass) {
  if (number < kLongTag) return Write(uint16_t(number | (isClass ? kClassBit : 0)));
  Write(kLongTag);
  Write(number | (isClass ? kLongClassBit : 0));
}

void CArchive::WriteClass(const ArchivedClass& row) {
  if (auto known = objects_->stored.find(&row); known != objects_->stored.end())
    return writeTag(known->second, true);
  Write(kNewClass);
  Write(row.schema);
  Write(uint16_t(row.name.size()));
  WriteBytes(row.name.data(), row.name.size());
  objects_->store(&row);
}

void CArchive::WriteObject(const CObject* object) {
  if (!object) return Write(uint16_t(0));
  if (auto known = objects_->stored.find(object); known != objects_->stored.end())
    return writeTag(known->second, false);
  const ArchivedClass* row = findArchivedClass(*object);
  // Thrown before the first byte, so an unknown class leaves no half object behind.
  if (!row) throw CNotSupportedException();
  checkStack();
  WriteClass(*row);
  // Numbered before Serialize, so that an object reached again from within is written as a
  // reference and cycles end. In a fresh archive the first object writes its class as number 1 and
  // becomes 2; later mentions write 0002. The next object of that class writes 8001 and becomes 3.
  objects_->store(object);
  const_cast<CObject*>(object)->Serialize(*this);
}

// Uses up a number without writing or reading a byte, so storing and loading must call it at the
// same point. Null takes no number. The archive does not own the object.
void CArchive::MapObject(const CObject* object) {
  if (!object) return;
  if (mode_ == store)
    objects_->store(object);
  else
    objects_->load({const_cast<CObject*>(object)});
}

const ArchivedClass* CArchive::ReadClass(uint32_t* objectTag) {
  uint32_t tag = Read<uint16_t>();
  if (tag == kNewClass) {
    uint16_t schema = Read<uint16_t>(), length = Read<uint16_t>();
    char name[64];
    if (length > sizeof name) throw CArchiveException(CArchiveException::badClass);
    ReadBytes(name, length);
    const ArchivedClass* row = findArchivedClass({name, length});
    if (!row) throw CArchiveException(CArchiveException::badClass);
    if (row->schema != schema) throw CArchiveException(CArchiveException::badSchema);
    objects_->load({nullptr, row});
    return row;
  }
  bool isClass = tag & kClassBit;
  tag &= ~uint32_t(kClassBit);
  if (!isClass && tag == kLongTag) {
    tag = Read<uint32_t>();
    isClass = tag & kLongClassBit;
    tag &= ~kLongClassBit;
  }
  if (!isClass) {
    if (!objectTag) throw CArchiveException(CArchiveException::badIndex);
    *objectTag = tag;
    return nullptr;
  }
  // The number must be that of a class; for objects `row` is null.
  if (tag >= objects_->loaded.size() || !objects_->loaded[tag].row)
    throw CArchiveException(CArchiveException::badIndex);
  return objects_->loaded[tag].row;
}

void* CArchive::readObjectOf(void* (*cast)(CObject*), Accept accept) {
  auto& loaded = objects_->loaded;
  uint32_t tag = 0;
  const ArchivedClass* row = ReadClass(&tag);
  if (!row) {
    if (!tag) return nullptr;
    // `object` is null for classes and for objects whose reading failed. A caller that wants to
    // own the object gets it only while it is still unclaimed.
    if (tag >= loaded.size() || !loaded[tag].object || (accept == New && !objects_->unclaimed.contains(tag)))
      throw CArchiveException(CArchiveException::badIndex);
    void* known = objects_->known(tag, cast);
    if (!known) throw CArchiveException(CArchiveException::badClass);
    if (accept == New) {
      objects_->unclaimed.extract(tag).mapped().release();
      ++objects_->claims;
    }
    return known;
  }
  if (accept == Known) throw CArchiveException(CArchiveException::badIndex);
  checkStack();
  std::unique_ptr<CObject> object(row->create());
  void* result = cast(object.get());
  if (!result) throw CArchiveException(CArchiveException::badClass);
  // Numbered after its class and before its contents, in the same order as WriteObject.
  size_t first = objects_->load({.object = object.get(), .madeAs = row});
  const size_t claims = objects_->claims;
  if (accept == Borrowed) objects_->unclaimed.emplace(first, std::move(object));
  try {
    // Reached through its number, because a borrowed object has moved to `unclaimed` and `object`
    // is empty.
    loaded[first].object->Serialize(*this);
  } catch (...) {
    // What it had read already dies with it; nothing may refer to that. If it has claimed an earlier object,
    // this one dies too, and nothing may refer to any earlier object either.
    for (size_t i = objects_->claims == claims ? first : 0; i < loaded.size(); ++i)
      loaded[i].object = nullptr;
    throw;
  }
  // Until here a failure destroyed the new object; now it belongs to the caller. For a borrowed
  // one this does nothing.
  object.release();
  return result;
}

}  // namespace vr
