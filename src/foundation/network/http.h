#pragma once

#include "foundation/threads/task_progress.h"

#include <string>
#include <string_view>
#include <vector>

// A small HTTP/1.0 client: one connection for each request. The LHttps functions always use TLS, the others when the
// address begins with https://. Time limits are for each step: connecting, sending, every arrival of data.
//
// An answer that does not arrive whole is a failure, and so is one in pieces ("chunked"), which HTTP/1.0 doesn't know.

// The answer as it comes: status line, headers, an empty line and the body, max_size bytes at the most.
LTaskResult LHttpGet(
    LTaskProgress& progress, std::string_view url, std::string& response, size_t max_size, uint32_t milliseconds);
LTaskResult LHttpsGet(
    LTaskProgress& progress, std::string_view url, std::string& response, size_t max_size, uint32_t milliseconds);
int LHttpParseStatus(std::string_view response); // 0 when there is none

// The file gets its new content only once all of it has arrived. Follows one redirect when asked, but never from https
// to http.
LTaskResult LHttpDownloadFile(
    LTaskProgress& progress, std::string_view url, const std::string& path, bool follow_redirect);
LTaskResult LHttpsDownloadFile(
    LTaskProgress& progress, std::string_view url, const std::string& path, bool follow_redirect);

// form holds key=value pairs, already encoded. The answer is not waited for.
LTaskResult LHttpPostForm(LTaskProgress& progress, std::string_view url, std::string_view form, uint32_t milliseconds);

// Sends a file as the field "file" of a form. Done once the server has answered, whatever its status says.
LTaskResult LHttpUploadFile(LTaskProgress& progress, std::string_view url, const std::string& path,
    std::string_view file_name, std::string_view content_type, int& status, uint32_t milliseconds);

// Any method, with a body; headers are lines such as "Accept: text/plain".
LTaskResult LHttpsRequest(LTaskProgress& progress, std::string_view method, std::string_view url,
    const std::vector<std::string>& headers, std::string_view body, int& status, std::string& response_body,
    uint32_t milliseconds);

// Host, with its port if it names one, and path with query.
void LHttpSplitUrl(std::string_view url, std::string& host, std::string& path);

// The address that a redirect leads to when it came in answer to url.
std::string LHttpResolveLocation(std::string_view url, std::string_view location);
