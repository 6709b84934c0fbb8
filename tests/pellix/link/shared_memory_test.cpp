#include "pellix/link/shared_memory.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <future>

#include "pellix/link/comm.h"
#include "tests/pellix/program_folder.h"

namespace {

constexpr int32_t kKey = 7;

uint32_t& Number(const Comm_SharedMem& memory) { return *static_cast<uint32_t*>(memory.GetData()); }

// Its end, as waitpid() tells it.
template <class Work>
std::future<int> InAnotherProcess(Work work) {
  const pid_t process = fork();
  if (process == 0) {
    work();
    _exit(0);
  }
  return std::async(std::launch::deferred, [process] {
    int status = -1;
    waitpid(process, &status, 0);
    return status;
  });
}

bool IsFreeForAnotherThread(Comm_SharedMem& memory) {
  return std::async(std::launch::async, [&] { return memory.TryLock() && (memory.Unlock(), true); }).get();
}

class SharedMemory : public testing::Test {
 protected:
  const ProgramFolder folder;
};

}  // namespace

TEST_F(SharedMemory, ProcessesAndThreadsCountTogetherWithoutLoss) {
  constexpr uint32_t kSteps = 5000;
  const auto count = [](Comm_SharedMem& memory) {
    for (uint32_t step = 0; step < kSteps; ++step) {
      memory.Lock();
      const uint32_t before = Number(memory);
      if (step % 64 == 0) sched_yield();
      Number(memory) = before + 1;
      memory.Unlock();
    }
  };
  Comm_SharedMem memory(4, kKey);
  auto process = InAnotherProcess([&] {
    Comm_SharedMem same(4, kKey);
    count(same);
  });
  auto thread = std::async(std::launch::async, count, std::ref(memory));
  count(memory);
  thread.get();
  EXPECT_EQ(process.get(), 0);
  EXPECT_EQ(Number(memory), 3 * kSteps);
}

TEST_F(SharedMemory, LocksNest) {
  Comm_SharedMem memory(4, kKey), other(4, kKey);
  memory.Lock();
  EXPECT_TRUE(memory.TryLock());
  memory.Unlock();
  EXPECT_FALSE(IsFreeForAnotherThread(memory));
  EXPECT_FALSE(other.TryLock());
  memory.Unlock();
  EXPECT_TRUE(IsFreeForAnotherThread(memory));
  EXPECT_TRUE(IsFreeForAnotherThread(other));
}

TEST_F(SharedMemory, LastsAsLongAsOneOfItsUsers) {
  auto first = std::make_unique<Comm_SharedMem>(4, kKey);
  Number(*first) = 5;
  auto second = std::make_unique<Comm_SharedMem>(4, kKey);
  first.reset();
  EXPECT_EQ(Number(Comm_SharedMem(4, kKey)), 5u);
  EXPECT_EQ(Number(Comm_SharedMem(4, kKey + 1)), 0u);
  second.reset();
  EXPECT_FALSE(folder.Has("Mem7"));
}

TEST_F(SharedMemory, ACrashLeavesNeitherLockNorData) {
  const int status = InAnotherProcess([] {
                       Comm_SharedMem memory(4, kKey);
                       memory.Lock();
                       Number(memory) = 5;
                       raise(SIGKILL);
                     }).get();
  ASSERT_TRUE(WIFSIGNALED(status));
  ASSERT_TRUE(folder.Has("Mem7"));
  const Comm_SharedMem memory(8, kKey);
  EXPECT_EQ(Number(memory), 0u);
  EXPECT_EQ(memory.GetSize(), 8u);
}

// A slave often runs as another user than those who work in its folder.
TEST_F(SharedMemory, IsForAllWhoMayWriteIntoTheFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  constexpr uid_t kNobody = 65534;
  std::filesystem::permissions(folder.Path(), std::filesystem::perms::all);
  Comm_SharedMem memory(4, kKey);
  const int status = InAnotherProcess([] {
                       if (setuid(kNobody) != 0) _exit(1);
                       Number(Comm_SharedMem(4, kKey)) = 5;
                     }).get();
  EXPECT_EQ(status, 0);
  EXPECT_EQ(Number(memory), 5u);
}

TEST_F(SharedMemory, RefusesWhatIsTooSmallOrLeadsElsewhere) {
  Comm_SharedMem small(4, kKey);
  EXPECT_THROW(Comm_SharedMem(5, kKey), Comm_SharedMemX);
  EXPECT_TRUE(IsFreeForAnotherThread(small));
  EXPECT_EQ(Comm_SharedMem(2, kKey).GetSize(), 4u);

  std::filesystem::create_symlink(folder.Write("letter", "Dear Ann"), folder / "Mem8");
  EXPECT_THROW(Comm_SharedMem(4, 8), Comm_SharedMemX);
  EXPECT_EQ(folder.Read("letter"), "Dear Ann");
}
