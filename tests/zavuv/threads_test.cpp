#include "zavuv/threads.h"

#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>
#include <vector>

namespace Zavuv {
namespace {

class TestThread final : public Thds_Thread {
 public:
  explicit TestThread(std::function<uint32_t(Thds_Thread&)> body) : body(std::move(body)) {}
  ~TestThread() override {
    RequestTerminate();
    WaitForExit();
  }
  uint32_t Run() override { return body(*this); }

 private:
  const std::function<uint32_t(Thds_Thread&)> body;
};

TEST(Thread, WaitsForTheResultAsOftenAsAsked) {
  TestThread thread([](Thds_Thread&) {
    Thds_Sleep(20);
    return 7u;
  });
  EXPECT_EQ(thread.WaitForExit(), 0u);  // not started
  ASSERT_TRUE(thread.Start());
  EXPECT_FALSE(thread.Start());

  uint32_t otherResult = 0;
  TestThread other([&](Thds_Thread&) { return otherResult = thread.WaitForExit(); });
  ASSERT_TRUE(other.Start());
  EXPECT_EQ(thread.WaitForExit(), 7u);
  EXPECT_EQ(thread.WaitForExit(), 7u);
  other.WaitForExit();
  EXPECT_EQ(otherResult, 7u);
}

TEST(Thread, KeepsItsExceptions) {
  TestThread thread([](Thds_Thread&) -> uint32_t { throw std::runtime_error("lost"); });
  ASSERT_TRUE(thread.Start());
  EXPECT_EQ(thread.WaitForExit(), 0u);
}

struct Endless final : Thds_Thread {
  Endless(Thds_Semaphore& running, bool& unwound) : running(running), unwound(unwound) {}
  uint32_t Run() override {
    struct Unwinding {
      bool& flag;
      ~Unwinding() { flag = true; }
    } unwinding{unwound};
    const Thds_Thread& thread = *this;
    running.Signal();
    for (;;) thread.CheckTerminate();
  }
  Thds_Semaphore& running;
  bool& unwound;
};

TEST(Thread, EndsBeforeItsObject) {
  Thds_Semaphore running;
  bool unwound = false;
  {
    Endless thread(running, unwound);
    ASSERT_TRUE(thread.Start());
    running.Wait();
  }
  EXPECT_TRUE(unwound);
}

TEST(Mutex, IsOfOneThreadAsOftenAsItLikes) {
  Thds_Mutex mutex;
  const auto othersCanLock = [&] {
    TestThread other([&](Thds_Thread&) {
      const bool locked = mutex.TryLock();
      if (locked) mutex.Unlock();
      return uint32_t(locked);
    });
    other.Start();
    return other.WaitForExit() == 1;
  };
  try {
    const Thds_Lock lock(mutex);
    EXPECT_TRUE(mutex.TryLock());
    EXPECT_FALSE(othersCanLock());
    mutex.Unlock();
    EXPECT_FALSE(othersCanLock());
    throw std::runtime_error("unwind");
  } catch (const std::runtime_error&) {
  }
  EXPECT_TRUE(othersCanLock());
}

TEST(Semaphore, CountsUpToItsLimit) {
  Thds_Semaphore semaphore;
  EXPECT_FALSE(semaphore.TryWait());
  for (int i = 0; i < 10000; ++i) ASSERT_TRUE(semaphore.Signal());
  EXPECT_FALSE(semaphore.Signal());
  for (int i = 0; i < 10000; ++i) ASSERT_TRUE(semaphore.TryWait());
  EXPECT_FALSE(semaphore.TryWait());
}

TEST(Semaphore, WakesOneThreadForEachSignal) {
  Thds_Semaphore questions, answers;
  TestThread thread([&](Thds_Thread&) {
    for (int i = 0; i < 1000; ++i) {
      questions.Wait();
      answers.Signal();
    }
    return 0u;
  });
  ASSERT_TRUE(thread.Start());
  for (int i = 0; i < 1000; ++i) {
    questions.Signal();
    answers.Wait();
  }
  EXPECT_FALSE(answers.TryWait());
}

// The processor's time would stand still.
TEST(Time, GoesOnDuringASleep) {
  const int32_t before = Thds_GetMilliseconds();
  EXPECT_GE(before, 0);
  Thds_Sleep(50);
  EXPECT_GE(Thds_GetMilliseconds() - before, 50);
}

}  // namespace
}  // namespace Zavuv
