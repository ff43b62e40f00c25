#pragma once

#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Facts about the computer, its system and its user. What can't be found out is empty or 0.

void LGetOSVersion(uint8_t& major, uint8_t& minor, uint8_t& bugfix); // the distribution's
std::string LGetCPUBrand();
std::vector<std::string> LGetGraphicsCardNames();
bool LIsProcessRunning(std::string_view name); // any user's
bool LIsAdminUser();

// Where the system keeps no such account, as on Linux, both are empty.
void LGetSystemMailAccount(std::string& smtp_host, std::string& mail_account);

// Asks the person for an administrator's rights, runs the program with them and waits for its end. Cancelled when the
// person refuses; a status other than 0 is a failure. Paths have to be absolute.
LTaskResult LRunPrivilegedCommand(LTaskProgress& progress, const std::vector<std::string>& arguments);
