#include "support/other_user.h"

#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

bool RunAsOtherUser(const std::function<void()>& work)
{
    bool is_nobody = false;
    std::thread([&] {
        // The system call itself changes this thread alone; the library's function would change all.
        constexpr long kNobody = 65534;
        is_nobody = syscall(SYS_setresuid, kNobody, kNobody, kNobody) == 0;
        work();
    }).join();
    return is_nobody;
}
