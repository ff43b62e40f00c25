/*
 * Checks that a named lock shuts out other processes, ends with its holder and is not given by
 * mistake when a signal interrupts the wait.
 */
#include "foundation/files/semaphore_lock.h"

#include <chrono>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using Clock = std::chrono::steady_clock;

TEST(SemaphoreLock, IsReleasedWhenItsHolderDies)
{
    int pipes[2];
    ASSERT_EQ(pipe(pipes), 0);
    const pid_t holder = fork();
    // The child sends its byte only once it has the lock, so the parent cannot try too early. Then
    // it sleeps until it is killed, without ever unlocking.
    if (holder == 0) {
        LSemaphoreLock lock("install");
        lock.Lock();
        (void)!write(pipes[1], "x", 1);
        pause();
    }
    char byte;
    ASSERT_EQ(read(pipes[0], &byte, 1), 1);
    LSemaphoreLock lock("install");
    const Clock::time_point start = Clock::now();
    EXPECT_FALSE(lock.TryLockFor(25)); // tries three times
    EXPECT_GE(Clock::now() - start, std::chrono::milliseconds(30));
    EXPECT_TRUE(LSemaphoreLock("other").TryLockFor(0));

    kill(holder, SIGKILL);
    // kill only sends the signal; the lock is surely free once the process has ended.
    waitpid(holder, nullptr, 0);
    EXPECT_TRUE(lock.TryLockFor(0));
    close(pipes[0]);
    close(pipes[1]);
}

TEST(SemaphoreLock, IsNotLeftWithoutTheLockBySignals)
{
    LSemaphoreLock first("signals");
    LSemaphoreLock second("signals");
    first.Lock();
    struct sigaction interrupt = {};
    // Without that flag a blocked system call returns with EINTR, and Lock has to wait again.
    interrupt.sa_handler = [](int) {}; // without SA_RESTART
    struct sigaction old;
    sigaction(SIGUSR1, &interrupt, &old);
    bool unlocked = false;
    const pthread_t waiting = pthread_self();
    std::thread other([&] {
        for (int i = 0; i < 5; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            pthread_kill(waiting, SIGUSR1);
        }
        // Set before unlocking, so a Lock that returned too early would find it false.
        unlocked = true;
        first.Unlock();
    });
    second.Lock();
    EXPECT_TRUE(unlocked);
    other.join();
    sigaction(SIGUSR1, &old, nullptr);
}
