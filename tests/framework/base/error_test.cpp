/*
 * Checks the thread's chain of error records and its passage through exceptions. A failure puts a
 * record on top of its cause; throwing turns the chain into an exception that fits its codes, and
 * guarded catches it and makes a code and a chain again. The helpers read a chain into a list of
 * codes and build one from such a list, outermost first in both. The current chain outlives a
 * call, so a test starts by setting or clearing it.
 */
#include "framework/base/error.h"

#include <stdexcept>
#include <vector>

#include "platform/storage/storage.h"

using namespace vr;
using Codes = std::vector<uint32_t>;

static Codes codesOf(const QMErrorInfoPtr& chain) {
  Codes codes;
  for (const QMErrorInfo* i = chain.get(); i; i = i->cause().get()) codes.push_back(i->code().value);
  return codes;
}
static void begin(const Codes& chain) {  // the outermost first
  QMClearError();
  // Each new record goes on top, so the innermost code has to be made first.
  for (auto i = chain.rbegin(); i != chain.rend(); ++i) QMMakeCurrentError(*i);
}

TEST_CASE("A failure puts its record on top of its cause") {
  // A cause already on top is not put there twice: 7, 3 becomes 100, 7, 3. If another code is on
  // top, the cause goes between: 5, 3 becomes 100, 7, 5, 3. Code 0 is success and clears
  // everything, even when a cause is given.
  const struct {
    Codes before;
    uint32_t code, cause;
    Codes after;
  } cases[] = {
      {{}, 29000, 0, {29000}},       {{5}, 29000, 0, {29000}},  // without a cause, old errors do not count
      {{7, 3}, 100, 7, {100, 7, 3}}, {{5, 3}, 100, 7, {100, 7, 5, 3}},
      {{}, 100, 7, {100, 7}},        {{5}, 0, 7, {}},
      {{7}, 7, 7, {7, 7}},
  };
  for (auto& c : cases) {
    begin(c.before);
    CHECK(QMSetError(c.code, c.cause) == ErrorCode(c.code));
    CHECK(codesOf(QMGetCurrentError()) == c.after);
  }
  QMMakeCurrentError(7);
  // The chain was 7, 7 from the last case, and neither call makes it longer. Unlike QMSetError,
  // this adds nothing when the same code is on top.
  CHECK(codesOf(QMMakeCurrentError(7)) == Codes{7, 7});  // it is there already
}

TEST_CASE("A chain knows its codes") {
  begin({100, 14531, 7});
  auto chain = QMGetCurrentError();
  // Clearing lets go of the thread's reference only; the chain held here stays whole.
  QMClearError();
  CHECK(!QMGetCurrentError());
  CHECK(chain->HasCode(14531));
  CHECK(!chain->HasCode(14532));
  CHECK(chain->GetRootCode() == ErrorCode(7));
  // The whole of the other chain is searched: 8 is not found, but its cause 7 is.
  CHECK(chain->HasAnyCodeOf(*QMErrorInfo::Create(8, QMErrorInfo::Create(7))));
  CHECK(!chain->HasAnyCodeOf(*QMErrorInfo::Create(8)));
}

TEST_CASE("Every exception becomes a code") {
  const struct {
    void (*raise)();
    uint32_t code;
  } cases[] = {
      {[] { throw std::bad_alloc(); }, 14594},
      {[] { throw std::length_error("a size that was forged"); }, 14594},
      {[] { throw CResourceException("a.res:3: no text"); }, 14595},
      {[] { throw CNotSupportedException(); }, 14593},
      {[] { throw CArchiveException(CArchiveException::endOfFile); }, 14660},
      {[] { throw CFileException(CFileException::fileNotFound); }, 14531},
      {[] { throw COleException(STG_E_FILENOTFOUND); }, 14667},
      {[] { throw QMReturnException(29000); }, 29000},
      {[] { throw QMReturnException(0); }, 14596},
      {[] { throw std::runtime_error("nobody knows it"); }, 14596},
      {[] { throw 3; }, 14596},
  };
  for (auto& c : cases) {
    // An old error must not end up as the cause of a caught exception, so one is put there first.
    begin({5});
    CHECK(guarded(c.raise) == ErrorCode(c.code));
    CHECK(codesOf(QMGetCurrentError()) == Codes{c.code});
  }
  CHECK(!guarded([] {}));
  CHECK(guarded([]() -> ErrorCode { return 8; }) == ErrorCode(8));
}

TEST_CASE("A chain that is thrown comes back whole, under the code that its exception stands for") {
  // A code is put on top only if the exception's own code differs from what the chain may show.
  // 29500 over 14531 returns unchanged, but 14594 anywhere in the chain is thrown as
  // std::bad_alloc and so comes back under 14594, with the full chain below.
  const struct {
    Codes thrown, caught;
  } cases[] = {
      {{29500, 29000}, {29500, 29000}},
      {{14531, 7}, {14531, 7}},
      {{29500, 14531}, {29500, 14531}},
      {{14660, 14543}, {14660, 14543}},
      {{29500, 14594, 7}, {14594, 29500, 14594, 7}},  // a full memory is one everywhere
      {{29500, 14593}, {14593, 29500, 14593}},
      {{14565}, {14565}},
  };
  for (auto& c : cases) {
    begin(c.thrown);
    ErrorCode e = guarded([] { QMThrowCurrentError(); });
    CHECK(e == ErrorCode(c.caught[0]));
    CHECK(codesOf(QMGetCurrentError()) == c.caught);
  }
  QMClearError();
  CHECK(guarded([] { QMThrowError(14598); }) == ErrorCode(14598));  // a bare code is a failure too
  // Neither code 0 nor an empty chain is thrown. Both calls stand outside guarded, so an exception
  // here would fail the test.
  QMThrowError(0);
  QMClearError();
  QMThrowCurrentError();
}

TEST_CASE("The platform's own code sees the exception that fits") {
  begin({29500, 14594});
  CHECK_THROWS_AS(QMThrowCurrentError(), std::bad_alloc);
  begin({14543});
  try {
    QMThrowCurrentError();
  } catch (const CFileException& e) {
    CHECK(e.cause == CFileException::endOfFile);
  }
  // This status has no code of its own and becomes the general one; the number survives in the
  // record's text and in the exception thrown from it.
  CHECK(guarded([] { throw COleException(STG_E_MEDIUMFULL); }) == error::oleError);
  CHECK(QMGetCurrentError()->text() == "OLE Error 0x80030070");
  try {
    QMThrowCurrentError();
  } catch (const COleException& e) {
    CHECK(e.status == STG_E_MEDIUMFULL);
  }
}

TEST_CASE("A chain may be longer than the stack is deep") {
  QMErrorInfoPtr chain;
  // Releasing or walking the records by recursion would use up the stack. The first record made,
  // with i = 0, is the root and has code 100.
  for (int i = 0; i < 1'000'000; ++i) chain = QMErrorInfo::Create(100 + i % 2, chain);
  auto shared = chain->cause();
  // This frees the top record alone, as shared holds the rest until the test ends.
  chain = {};
  CHECK(shared->GetRootCode() == ErrorCode(100));
}
