/*
 * Declares the function that turns FFmpeg's error numbers into text.
 */
#pragma once

#include <string>

std::string DescribeFFmpegError(int error);
