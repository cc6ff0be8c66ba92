/*
 * Stores values, texts and objects through CArchive into a memory file, compares the bytes and
 * reads them back. The helpers stored, loaded and causeOf open an archive for one lambda, so a
 * test states only what is written or read. Classes and objects are numbered in one sequence as
 * they are first met, and later mentions use the number; several tests feed in numbers that are
 * wrong or belong to an object already destroyed. The count of living shapes shows whether a
 * failed read has left one behind.
 */
#include "platform/object/archive.h"

#include <thread>

using namespace vr;

namespace {

// A plain int is enough, since the one thread that creates shapes beside the main one is joined
// before the count is read.
int alive = 0;

// A shape that owns its parts and knows a neighbour.
struct Shape : CObject {
  std::string name;
  std::vector<std::unique_ptr<Shape>> parts;
  // Not owned: it may point at the shape that holds this one, so owning it could close a circle.
  Shape* neighbour = nullptr;

  Shape() { ++alive; }
  ~Shape() override { --alive; }
  // Reading must follow the order of writing, as the bytes carry no field names: name, count,
  // parts, neighbour.
  void Serialize(CArchive& archive) override {
    if (archive.IsStoring()) {
      archive.WriteString(name);
      archive.WriteCount(uint32_t(parts.size()));
      for (auto& p : parts) archive.WriteObject(p.get());
      archive.WriteObject(neighbour);
    } else {
      name = archive.ReadString();
      // Parts are added one by one, so a damaged count reserves no memory ahead, and the loop ends
      // with the first read that fails.
      for (uint32_t n = archive.ReadCount(); n; --n) parts.push_back(archive.ReadOwned<Shape>());
      neighbour = archive.ReadReference<Shape>();
    }
  }
};
struct Circle : Shape {};
struct Dot : CObject {};
// Left out of the table below, so that storing one has to fail.
struct Stranger : CObject {};

constexpr ArchivedClass kClasses[] = {archived<Shape>("Shape"), archived<Circle>("Circle", 2),
                                      archived<Dot>("Dot")};
// Initializing this variable is what registers the classes, ahead of the tests.
const bool registered = [] {
  registerArchivedClasses(kClasses);
  return true;
}();

template <class Write>
std::string stored(Write write, bool textInMemory = false) {
  CMemFile file;
  {
    // The archive must be destroyed before the file's data is taken, because it may still hold
    // bytes in its buffer.
    CArchive archive(file, CArchive::store, nullptr, textInMemory);
    write(archive);
  }
  return file.data;
}
template <class Read>
auto loaded(std::string bytes, Read read) {
  CMemFile file(std::move(bytes));
  CArchive archive(file, CArchive::load);
  return read(archive);
}
template <class Read>
int causeOf(std::string bytes, Read read) {  // Answers 0 if reading does not fail.
  try {
    // The result is dropped at once, so no shape stays alive after a success either. Exceptions of
    // other types pass through and fail the test.
    loaded(std::move(bytes), read);
  } catch (const CArchiveException& e) {
    return e.cause;
  }
  return 0;
}
std::string bytes(std::initializer_list<int> values) {
  return {values.begin(), values.end()};
}

}  // namespace

TEST_CASE("texts and counts have lengths of one, two or four bytes") {
  struct {
    size_t length;
    // A length below 0xFF takes one byte; 0xFF announces two more, and 0xFFFF after it another
    // four. 0xFFFE cannot stand in the two bytes, since FF FE FF marks a wide text, so it moves to
    // four. 70000 is 0x11170, stored low byte first.
    std::string head;
  } texts[] = {{0, bytes({0})},
               {254, bytes({0xFE})},
               {255, bytes({0xFF, 0xFF, 0})},
               {0xFFFD, bytes({0xFF, 0xFD, 0xFF})},
               {0xFFFE, bytes({0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0, 0})},
               {70000, bytes({0xFF, 0xFF, 0xFF, 0x70, 0x11, 1, 0})}};
  for (auto& t : texts) {
    std::string text(t.length, 'x');
    std::string data = stored([&](CArchive& a) { a.WriteString(text); });
    CHECK(data == t.head + text);
    CHECK(loaded(data, [](CArchive& a) { return a.ReadString(); }) == text);
  }
  // A count has no such mark to avoid, so 0xFFFE still fits in two bytes and 0xFFFF is the first
  // to need four more.
  CHECK(stored([](CArchive& a) { a.WriteCount(0xFFFE); }) == bytes({0xFE, 0xFF}));
  CHECK(stored([](CArchive& a) { a.WriteCount(0xFFFF); }) == bytes({0xFF, 0xFF, 0xFF, 0xFF, 0, 0}));
}

TEST_CASE("stored texts are bytes of code page 1252; in memory they keep every character") {
  struct {
    // A character that the code page lacks becomes one question mark, however many bytes it has in
    // UTF-8: five Greek letters give five.
    const char *text, *fromFile;
  } cases[] = {{"Größe €", "Größe €"}, {"Ελλάς", "?????"}, {"\U0001D11E?", "??"}};
  for (auto& c : cases) {
    auto read = [](CArchive& a) {
      return a.ReadString();
    };
    CHECK(loaded(stored([&](CArchive& a) { a.WriteString(c.text); }), read) == c.fromFile);
    // The reading archive is not told which form to expect; the mark in front of a wide text is
    // enough.
    CHECK(loaded(stored([&](CArchive& a) { a.WriteString(c.text); }, true), read) == c.text);
  }
  // The wide form as the class library writes it.
  CHECK(stored([](CArchive& a) { a.WriteString("Ω"); }, true) == bytes({0xFF, 0xFE, 0xFF, 1, 0xA9, 0x03}));
}

TEST_CASE("an object is stored once, with its class before the first of it") {
  Dot a, b;
  std::string data = stored([&](CArchive& archive) {
    // Objects are told apart by address: a and b are alike but both are stored, while the second a
    // is only a number.
    for (const CObject* o : {&a, &b, &a, static_cast<Dot*>(nullptr)}) archive.WriteObject(o);
  });
  CHECK(data == bytes({0xFF, 0xFF, 0, 0, 3, 0, 'D', 'o', 't',  // class 1, object 2
                       1, 0x80,                                // class 1 again, object 3
                       2, 0, 0, 0}));                          // object 2; none

  Circle circle;
  circle.name = "whole";
  for (int i = 0; i < 3; ++i) circle.parts.emplace_back(new Shape)->name = std::string(300, char('a' + i));
  // This part refers to a whole that is still being read at that moment, so an object's number
  // must be known before its content is complete.
  circle.parts[0]->neighbour = &circle;
  circle.neighbour = circle.parts[2].get();
  std::unique_ptr<Shape> copy = loaded(stored([&](CArchive& archive) { archive.WriteObject(&circle); }),
                                       [](CArchive& archive) { return archive.ReadOwned<Shape>(); });
  REQUIRE(dynamic_cast<Circle*>(copy.get()));
  CHECK(copy->parts[2]->name == circle.parts[2]->name);
  CHECK(copy->parts[0]->neighbour == copy.get());
  CHECK(copy->neighbour == copy->parts[2].get());
}

TEST_CASE("numbers beyond 0x7FFE take 32 bits") {
  // The class takes number 1, so dots[i] has number i + 2 and the last dot 0x8000.
  std::vector<Dot> dots(0x7FFF);
  Dot circleLater;
  std::string data = stored([&](CArchive& archive) {
    for (auto& d : dots) archive.WriteObject(&d);
    archive.WriteObject(&dots[0x7FFC]);  // number 0x7FFE
    archive.WriteObject(&dots[0x7FFD]);
    archive.WriteClass(kClasses[1]);  // class 0x8001
    archive.WriteClass(kClasses[1]);
  });
  // 0x7FFF in two bytes announces a number of 32 bits, which is why 0x7FFE is the last short one.
  // The top bit marks a class in either size: 1, 0x80, 0, 0x80 is 0x80008001, class 0x8001.
  std::string end =
      bytes({0xFE, 0x7F, 0xFF, 0x7F, 0xFF, 0x7F, 0, 0}) +
      bytes({0xFF, 0xFF, 2, 0, 6, 0, 'C', 'i', 'r', 'c', 'l', 'e', 0xFF, 0x7F, 1, 0x80, 0, 0x80});
  CHECK(data.substr(data.size() - end.size()) == end);
  loaded(data, [&](CArchive& archive) {
    std::vector<std::unique_ptr<CObject>> copies;
    for (size_t i = 0; i < dots.size(); ++i) copies.push_back(archive.ReadOwned<CObject>());
    CHECK(archive.ReadObject() == copies[0x7FFC].get());
    CHECK(archive.ReadObject() == copies[0x7FFD].get());
    CHECK(archive.ReadClass() == &kClasses[1]);
    CHECK(archive.ReadClass() == &kClasses[1]);
    return 0;
  });
}

TEST_CASE("unknown, foreign and damaged objects are refused with their cause") {
  // Builds the header of a new class: schema, name length and name. The length goes into one byte,
  // so a name must be shorter than 256.
  auto object = [](std::string name, int schema, std::string rest = {}) {
    return bytes({0xFF, 0xFF, schema, 0, int(name.size()), 0}) + name + rest;
  };
  struct {
    const char* what;
    // After the header of a Shape come its name, count, parts and neighbour. Thus 0, 1, 0, 2, 0 is
    // an empty name and one part, object 2, which is the shape being read; if it owned itself,
    // nothing would ever free it.
    std::string data;
    int cause;
  } cases[] = {
      {"no such class", object("Square", 0), CArchiveException::badClass},
      {"another version", object("Circle", 1), CArchiveException::badSchema},
      {"not a shape", object("Dot", 0), CArchiveException::badClass},
      {"a name beyond the end", bytes({0xFF, 0xFF, 0, 0, 40, 0, 'D'}), CArchiveException::endOfFile},
      {"a name that no class has", object(std::string(200, 'x'), 0), CArchiveException::badClass},
      {"an object that never came", bytes({7, 0}), CArchiveException::badIndex},
      {"a class that never came", bytes({7, 0x80}), CArchiveException::badIndex},
      {"the class's number as an object", object("Shape", 0, bytes({0, 0, 0, 1, 0})),
       CArchiveException::badIndex},
      {"a text beyond the end", object("Shape", 0, bytes({0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF})),
       CArchiveException::endOfFile},
      {"more parts than bytes", object("Shape", 0, bytes({0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0, 0})),
       CArchiveException::endOfFile},
      {"a part that is its own whole", object("Shape", 0, bytes({0, 1, 0, 2, 0, 0, 0})),
       CArchiveException::badIndex},
      {"nothing", "", CArchiveException::endOfFile},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    CHECK(causeOf(c.data, [](CArchive& a) { return a.ReadOwned<Shape>(); }) == c.cause);
    CHECK(alive == 0);
  }
  Stranger stranger;
  CHECK_THROWS_AS(stored([&](CArchive& a) { a.WriteObject(&stranger); }), CNotSupportedException);
}

TEST_CASE("nothing refers to an object that is gone") {
  const std::string dot = bytes({0xFF, 0xFF, 0, 0, 3, 0}) + "Dot",
                    shape = bytes({0xFF, 0xFF, 0, 0, 5, 0}) + "Shape";
  // The reader has dropped the dot, which is object 2.
  CHECK(causeOf(dot + bytes({2, 0}), [](CArchive& archive) {
          archive.ReadOwned<Dot>();
          archive.ReadBorrowed<Shape>();
        }) == CArchiveException::badClass);
  // Object 2 becomes a part of a shape that cannot be read, since its neighbour never came.
  CHECK(causeOf(shape + bytes({0, 0, 0, 0, 0}) + bytes({1, 0x80, 0, 1, 0, 2, 0, 9, 0}) + bytes({2, 0}),
                [](CArchive& archive) {
                  // Borrowed, so the caller does not own object 2 and the next shape can still
                  // take it as a part.
                  CHECK(archive.ReadBorrowed<Shape>());
                  CHECK_THROWS_AS(archive.ReadOwned<Shape>(), CArchiveException);
                  // Object 2 went with the failed shape, so its number must be refused and not
                  // lead to freed memory.
                  archive.ReadBorrowed<Shape>();
                }) == CArchiveException::badIndex);
  CHECK(alive == 0);
}

TEST_CASE("any damaged byte is survived, and nothing half-read stays") {
  Circle circle;
  circle.name = std::string(260, 'n');
  circle.parts.emplace_back(new Shape)->neighbour = &circle;
  circle.parts.push_back(std::make_unique<Circle>());
  std::string data = stored([&](CArchive& archive) { archive.WriteObject(&circle); });
  // Not 0, since the circle and its two parts stay alive throughout.
  int before = alive, refused = 0;
  for (size_t i = 0; i < data.size(); ++i) {
    for (int value : {0, 1, 2, 3, 0x7F, 0x80, 0xFF, -1}) {
      // -1 cuts the data off at i; the other values replace the byte there.
      std::string damaged = value < 0 ? data.substr(0, i) : data;
      if (value >= 0) damaged[i] = char(value);
      refused += causeOf(damaged, [](CArchive& a) { return a.ReadOwned<Shape>(); }) != 0;
    }
  }
  // Each cut must fail, which makes data.size() refusals; to exceed that, some replaced bytes have
  // to be refused too. Others merely change a letter of the name.
  CHECK(refused > int(data.size()));
  CHECK(alive == before);
}

TEST_CASE("a million objects within one another do not overflow the stack of any thread") {
  // Each has one part, which has one part ...
  std::string data = bytes({0xFF, 0xFF, 0, 0, 5, 0}) + "Shape";
  // Each round is an empty name, a count of 1 and a new object of class 1, whose content is the
  // next round.
  for (int i = 0; i < 1000000; ++i) data += bytes({0, 1, 0, 1, 0x80});
  int cause = 0;
  auto read = [&] {
    cause = causeOf(data, [](CArchive& a) { return a.ReadOwned<Shape>(); });
  };
  read();
  // Running out of data would give endOfFile, so this cause shows that reading stopped because of
  // the depth.
  CHECK(cause == CArchiveException::genericException);
  std::thread(read).join();
  CHECK(cause == CArchiveException::genericException);
  CHECK(alive == 0);
}

TEST_CASE("the buffer stays out of sight: long blocks, and the file's place after loading") {
  std::string block(100000, 'b');
  CMemFile file;
  {
    CArchive archive(file, CArchive::store);
    archive.Write(uint32_t(7));
    archive.WriteBytes(block.data(), block.size());
    archive.Write(2.5);
    CHECK_THROWS_AS(archive.Read<char>(), CArchiveException);
  }
  CHECK(file.data.size() == 4 + block.size() + 8);
  file.Seek(0, CFile::begin);
  {
    CArchive archive(file, CArchive::load);
    CHECK(archive.Read<uint32_t>() == 7);
    CHECK(archive.BytesLeft() == block.size() + 8);
  }
  // The archive may have read far ahead into its buffer, but it leaves the file just behind the
  // last value taken, so that the next archive can go on from there.
  CHECK(file.GetPosition() == 4);
  CArchive archive(file, CArchive::load);
  std::string copy(block.size(), 0);
  archive.ReadBytes(copy.data(), copy.size());
  CHECK(copy == block);
  CHECK(archive.Read<double>() == 2.5);
  CHECK(archive.ReadSome(copy.data(), 1) == 0);
  CHECK_THROWS_AS(archive.Write('x'), CArchiveException);
}
