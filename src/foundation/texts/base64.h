#pragma once

#include <cstddef>
#include <span>
#include <string>

enum class LBase64Lines { Broken, Unbroken }; // 76 characters a line, ended by CR LF
enum class LBase64Padding { With, Without };

std::string LBase64Encode(std::span<const std::byte> data, LBase64Lines lines = LBase64Lines::Broken,
    LBase64Padding padding = LBase64Padding::With);
