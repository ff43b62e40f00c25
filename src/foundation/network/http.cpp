/*
 * Makes HTTP/1.0 requests, over plain TCP or TLS as the address's scheme says. An Exchange is used
 * in a fixed order: Begin connects and sends the head, Send may add more of the body,
 * ReceiveHeader reads up to the empty line, and ReceiveBody needs the ResponseHeader filled there
 * to know where the answer ends. The public functions differ mainly in what they send and where
 * the received blocks go: into memory, into a file or nowhere. A step that isn't Done normally
 * ends the request with its result.
 */
#include "foundation/network/http.h"

#include "foundation/files/file.h"
#include "foundation/network/socket.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/files.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <memory>
#include <optional>

namespace {

constexpr uint32_t kDownloadTimeLimit = 60'000;
constexpr size_t kLargestHeader = 1 << 20;
constexpr size_t kLargestBody = 256 << 20; // of those that are kept in memory

bool BeginsWithNoCase(std::string_view text, std::string_view beginning)
{
    return LCompareNoCase(text.substr(0, beginning.size()), beginning) == 0;
}

bool IsSecureUrl(std::string_view url)
{
    return BeginsWithNoCase(url, "https://");
}

std::string MakeSecureUrl(std::string_view url)
{
    const size_t scheme_end = url.find("://");
    return LFormat("https://%s", scheme_end == std::string_view::npos ? url : url.substr(scheme_end + 3));
}

// A line break in an address or header would begin a header, or a request, of somebody else's making.
bool HasControlCharacter(std::string_view text)
{
    // Without the cast, bytes above 0x7F would be negative where char is signed, and names in
    // UTF-8 would be refused.
    return std::any_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < ' ' || c == '\x7F'; });
}

// What stands in front of an answer's body.
struct ResponseHeader {
    std::string text; // as it came
    int status = 0;
    std::string location;
    // Without a value the body lasts until the server closes the connection.
    std::optional<uint64_t> length;
    // False when the body's end can't be told: ReceiveBody then refuses before it reads anything.
    bool has_readable_body = true;
};

void ParseHeaderLine(std::string_view line, ResponseHeader& header)
{
    // A line without a colon, such as the usual status line, becomes a name with an empty value
    // and matches nothing below. The second min keeps substr from throwing for such a line, where
    // colon + 1 lies beyond the end.
    const size_t colon = std::min(line.find(':'), line.size());
    const std::string_view name = line.substr(0, colon);
    const std::string value = TrimSpaces(line.substr(std::min(colon + 1, line.size())));
    if (LCompareNoCase(name, "Location") == 0) {
        header.location = value;
    } else if (LCompareNoCase(name, "Transfer-Encoding") == 0) {
        header.has_readable_body = false;
    } else if (LCompareNoCase(name, "Content-Length") == 0) {
        int64_t length = 0;
        const char* end = value.data() + value.size();
        const auto [stop, error] = std::from_chars(value.data(), end, length);
        // from_chars stops at the first character that isn't a digit, so "12abc" leaves stop
        // before end and is refused, as is an empty value. A repeated header passes only when it
        // gives the same number.
        if (error != std::errc() || stop != end || length < 0 || (header.length && *header.length != uint64_t(length)))
            header.has_readable_body = false;
        header.length = length;
    }
}

// One request and its answer, over a connection of their own.
class Exchange {
public:
    Exchange(LTaskProgress& progress, std::string_view url, uint32_t milliseconds);

    // Connects and sends the request; more of its body may follow.
    LTaskResult Begin(std::string_view method, const std::vector<std::string>& headers, std::string_view body = {});
    // Only after Begin has returned Done. Each call has the full time limit anew.
    LTaskResult Send(std::string_view data) { return m_socket->Write(m_progress, data, m_milliseconds); }

    LTaskResult ReceiveHeader(ResponseHeader& header);

    // Hands the body on, block by block. Fails when take answers false.
    LTaskResult ReceiveBody(const ResponseHeader& header, const std::function<bool(std::string_view)>& take);

private:
    // Kept by reference, so it must outlive the exchange.
    LTaskProgress& m_progress;
    uint32_t m_milliseconds;
    uint16_t m_port;
    // Still with the port, if the address names one.
    std::string m_host;
    std::string m_path;
    std::unique_ptr<LSocket> m_socket;
};

Exchange::Exchange(LTaskProgress& progress, std::string_view url, uint32_t milliseconds)
    : m_progress(progress), m_milliseconds(milliseconds)
{
    LHttpSplitUrl(url, m_host, m_path);
    if (IsSecureUrl(url))
        m_socket = std::make_unique<LTlsSocket>();
    else
        m_socket = std::make_unique<LSocket>();
    m_port = IsSecureUrl(url) ? 443 : 80;
}

LTaskResult Exchange::Begin(std::string_view method, const std::vector<std::string>& headers, std::string_view body)
{
    std::vector<std::string> lines{
        LFormat("%s %s%s HTTP/1.0", method, m_path.starts_with('/') ? "" : "/", m_path), "Host: " + m_host};
    lines.insert(lines.end(), headers.begin(), headers.end());
    // Tested before the line ends are added below, and before connecting, so that nothing of a
    // refused request is sent. It covers method, path, host and the caller's headers alike.
    if (std::any_of(lines.begin(), lines.end(), HasControlCharacter))
        return LTaskResult::Failed;
    const LTaskResult connected = m_socket->Connect(m_progress, m_host, m_port, m_milliseconds);
    if (connected != LTaskResult::Done)
        return connected;

    std::string request;
    for (const std::string& line : lines)
        request.append(line).append("\r\n");
    // The empty line ends the head; the beginning of the body goes out in the same Write.
    return Send(request.append("\r\n").append(body));
}

LTaskResult Exchange::ReceiveHeader(ResponseHeader& header)
{
    // The first test lets the loop begin, as line is still empty then. Afterwards an empty line
    // ends it, but only once it has been appended too: text thus closes with the blank line, and
    // LHttpGet can put the body right behind it.
    for (std::string line; header.text.empty() || !line.empty();) {
        const LTaskResult received = m_socket->ReadLine(m_progress, line, m_milliseconds);
        if (received != LTaskResult::Done)
            return received;
        if (header.text.empty()) {
            header.status = LHttpParseStatus(line);
            if (header.status == 0)
                return LTaskResult::Failed;
        }
        ParseHeaderLine(line, header);
        header.text.append(line).append("\r\n");
        // ReadLine limits one line; this limits their sum, so that a server can't send headers
        // without end.
        if (header.text.size() > kLargestHeader)
            return LTaskResult::Failed;
    }
    return LTaskResult::Done;
}

LTaskResult Exchange::ReceiveBody(const ResponseHeader& header, const std::function<bool(std::string_view)>& take)
{
    if (!header.has_readable_body)
        return LTaskResult::Failed;
    std::vector<char> buffer(65536);
    // Without a length, left is practically endless and only the closed connection ends the loop.
    // With a length of 0 nothing is read at all.
    for (uint64_t left = header.length.value_or(UINT64_MAX); left > 0;) {
        size_t got = 0;
        const std::span<char> space = std::span(buffer).first(std::min<uint64_t>(left, buffer.size()));
        const LTaskResult received = m_socket->Read(m_progress, space, got, m_milliseconds);
        if (received != LTaskResult::Done)
            return received;
        // The other side has closed. That is the normal end when no length was given, but a body
        // cut short when one was, since left is still above 0 here.
        if (got == 0)
            return header.length ? LTaskResult::Failed : LTaskResult::Done;
        if (!take({buffer.data(), got}))
            return LTaskResult::Failed;
        left -= got;
    }
    return LTaskResult::Done;
}

// Writes the body into the open file and tells how far it is.
LTaskResult SaveBody(LTaskProgress& progress, Exchange& exchange, const ResponseHeader& header, int file)
{
    constexpr double kGuessedLength = 4294967295;
    // Without a length the progress is measured against the guess; the min below holds it at 1 if
    // the body turns out longer. A length of 0 never leads to a division, because ReceiveBody then
    // hands on no block.
    const double length = header.length ? double(*header.length) : kGuessedLength;
    double written = 0;
    return exchange.ReceiveBody(header, [&](std::string_view block) {
        written += block.size();
        progress.SetProgress(std::min(written / length, 1.0));
        return platform::writeAll(file, block);
    });
}

LTaskResult SendFile(LTaskProgress& progress, Exchange& exchange, LFile& file, int64_t size)
{
    std::vector<char> buffer(65536);
    for (int64_t sent = 0; sent < size;) {
        const size_t count = std::min<int64_t>(size - sent, buffer.size());
        // The request's head has already promised size bytes, so a file that has become shorter
        // meanwhile can't be sent to its end and the upload fails.
        if (file.Read(buffer.data(), count) != count)
            return LTaskResult::Failed;
        const LTaskResult result = exchange.Send({buffer.data(), count});
        if (result != LTaskResult::Done)
            return result;
        sent += count;
        progress.SetProgress(double(sent) / size);
    }
    return LTaskResult::Done;
}

} // namespace

void LHttpSplitUrl(std::string_view url, std::string& host, std::string& path)
{
    const size_t scheme_end = url.find("//");
    if (scheme_end != std::string_view::npos && scheme_end <= url.find_first_of("/?#"))
        url.remove_prefix(scheme_end + 2);
    // The part behind # is for the client alone and isn't sent to a server.
    url = url.substr(0, url.find('#'));
    const size_t host_end = std::min(url.find_first_of("/?"), url.size());
    host = url.substr(0, host_end);
    path = url.substr(host_end);
}

std::string LHttpResolveLocation(std::string_view url, std::string_view location)
{
    if (const size_t scheme_end = location.find("://"); scheme_end < location.find_first_of("/?#"))
        return std::string(location);
    const std::string scheme = IsSecureUrl(url) ? "https:" : "http:";
    if (location.starts_with("//"))
        return LFormat("%s%s", scheme, location);

    std::string host;
    std::string folder;
    LHttpSplitUrl(url, host, folder);
    folder.resize(std::min(folder.find('?'), folder.size()));
    // Keeps what goes up to the last slash: for "/a/b" and the location "d" that is "/a/", which
    // gives "/a/d". Without a slash rfind gives npos, and adding 1 makes it 0, an empty folder. A
    // location that begins with a slash replaces the whole path.
    folder.resize(location.starts_with('/') ? 0 : folder.rfind('/') + 1);
    for (;;) {
        if (location.starts_with("./")) {
            location.remove_prefix(2);
        } else if (location.starts_with("../")) {
            location.remove_prefix(3);
            // Looks for the slash before the closing one: "/a/b/" becomes "/a/". At "/" nothing
            // more is removed, so surplus "../" stay at the root.
            if (folder.size() > 1)
                folder.resize(folder.rfind('/', folder.size() - 2) + 1);
        } else {
            const bool needs_slash = folder.empty() && !location.starts_with('/');
            return LFormat("%s//%s%s%s%s", scheme, host, folder, needs_slash ? "/" : "", location);
        }
    }
}

int LHttpParseStatus(std::string_view response)
{
    // "HTTP/1.0 200 OK"
    const size_t blank = response.find(' ');
    if (!BeginsWithNoCase(response, "HTTP/") || blank == std::string_view::npos)
        return 0;
    // Three characters at the most, so the words behind the number don't matter. ReceiveHeader
    // takes 0 as a failure.
    return int(LStringToInt64(response.substr(blank + 1, 3)));
}

LTaskResult LHttpGet(
    LTaskProgress& progress, std::string_view url, std::string& response, size_t max_size, uint32_t milliseconds)
{
    response.clear();
    Exchange exchange(progress, url, milliseconds);
    ResponseHeader header;
    LTaskResult result = exchange.Begin("GET", {});
    if (result == LTaskResult::Done)
        result = exchange.ReceiveHeader(header);
    if (result != LTaskResult::Done)
        return result;
    response = header.text.substr(0, max_size);
    result = exchange.ReceiveBody(header, [&](std::string_view block) {
        // The size never exceeds max_size, so the subtraction can't wrap round. With a limit of
        // 100 and a header of 80 bytes, a first block of 50 gives 20, and the answer false stops
        // the reading.
        response.append(block.substr(0, max_size - response.size()));
        return response.size() < max_size;
    });
    // Stopping early makes ReceiveBody report a failure, though the caller has all he asked for: a
    // full response therefore counts as Done. A shorter one keeps what has arrived beside the
    // result that ended it.
    return response.size() == max_size ? LTaskResult::Done : result;
}

LTaskResult LHttpsGet(
    LTaskProgress& progress, std::string_view url, std::string& response, size_t max_size, uint32_t milliseconds)
{
    return LHttpGet(progress, MakeSecureUrl(url), response, max_size, milliseconds);
}

LTaskResult LHttpDownloadFile(
    LTaskProgress& progress, std::string_view url, const std::string& path, bool follow_redirect)
{
    Exchange exchange(progress, url, kDownloadTimeLimit);
    ResponseHeader header;
    LTaskResult result = exchange.Begin("GET", {});
    if (result == LTaskResult::Done)
        result = exchange.ReceiveHeader(header);
    if (result != LTaskResult::Done)
        return result;
    if (follow_redirect && header.status / 100 == 3 && !header.location.empty()) {
        // A location may be relative, so it is resolved first; only then can its scheme be
        // compared.
        const std::string target = LHttpResolveLocation(url, header.location);
        if (IsSecureUrl(url) && !IsSecureUrl(target))
            return LTaskResult::Failed;
        // The false allows no second redirect: another 3xx answer ends as a failure at the test of
        // the status below.
        return LHttpDownloadFile(progress, target, path, false);
    }
    if (header.status / 100 != 2)
        return LTaskResult::Failed;

    const bool saved = platform::replaceAtomically(path, [&](int file) {
        result = SaveBody(progress, exchange, header, file);
        return result == LTaskResult::Done;
    });
    // result can still be Done when nothing was saved, for instance if the body came whole but the
    // file couldn't be replaced. That must be a failure, while a cancellation stays one.
    return saved || result == LTaskResult::Cancelled ? result : LTaskResult::Failed;
}

LTaskResult LHttpsDownloadFile(
    LTaskProgress& progress, std::string_view url, const std::string& path, bool follow_redirect)
{
    return LHttpDownloadFile(progress, MakeSecureUrl(url), path, follow_redirect);
}

LTaskResult LHttpPostForm(LTaskProgress& progress, std::string_view url, std::string_view form, uint32_t milliseconds)
{
    Exchange exchange(progress, url, milliseconds);
    return exchange.Begin(
        "POST", {"Content-Type: application/x-www-form-urlencoded", LFormat("Content-Length: %u", form.size())}, form);
}

LTaskResult LHttpUploadFile(LTaskProgress& progress, std::string_view url, const std::string& path,
    std::string_view file_name, std::string_view content_type, int& status, uint32_t milliseconds)
{
    status = 0;
    LFile file;
    // O_NONBLOCK keeps the opening of a named pipe from waiting for a writer.
    file.Attach(platform::openLocked(path, O_RDONLY | O_NONBLOCK, platform::FileLock::shared));
    const int64_t size = file.Size();
    // Both texts go into the body, where Begin doesn't look for line breaks as it does in the
    // header lines.
    if (size < 0 || HasControlCharacter(file_name) || HasControlCharacter(content_type))
        return LTaskResult::Failed;

    constexpr std::string_view kBoundary = "Tq7Rm3Yb4Al9Wp8Hg2Co1Bj5Nv6";
    constexpr uint64_t kLongestRequest = 4294967294;
    std::string quoted_name(file_name);
    // A quote would end the name too soon: a"b.iso is sent as a%22b.iso. The replacement holds no
    // quote, so the loop comes to an end.
    for (size_t quote; (quote = quoted_name.find('"')) != std::string::npos;)
        quoted_name.replace(quote, 1, "%22");
    const std::string beginning = LFormat("--%s\r\nContent-Disposition: form-data; name=\"file\"; filename=\"%s\"\r\n"
                                          "Content-Type: %s\r\n\r\n",
        kBoundary, quoted_name, content_type);
    const std::string end = LFormat("\r\n--%s--\r\n", kBoundary);
    // The length stands in the head and must be known before the first byte is sent. It counts
    // everything behind the head: 150 bytes of beginning, a file of 1000 and an end of 35 make
    // 1185.
    const uint64_t length = beginning.size() + size + end.size();
    if (length > kLongestRequest)
        return LTaskResult::Failed;

    Exchange exchange(progress, url, milliseconds);
    ResponseHeader header;
    LTaskResult result = exchange.Begin("POST",
        {LFormat("Content-Type: multipart/form-data; boundary=%s", kBoundary), LFormat("Content-Length: %u", length)},
        beginning);
    if (result == LTaskResult::Done)
        result = SendFile(progress, exchange, file, size);
    if (result == LTaskResult::Done)
        result = exchange.Send(end);
    if (result == LTaskResult::Done)
        result = exchange.ReceiveHeader(header);
    // Set on failure too: 0 if no status line came, otherwise the server's status even if its
    // later headers got lost.
    status = header.status;
    return result;
}

LTaskResult LHttpsRequest(LTaskProgress& progress, std::string_view method, std::string_view url,
    const std::vector<std::string>& headers, std::string_view body, int& status, std::string& response_body,
    uint32_t milliseconds)
{
    status = 0;
    response_body.clear();
    // Sent for an empty body too, as 0.
    std::vector<std::string> all_headers{LFormat("Content-Length: %u", body.size())};
    all_headers.insert(all_headers.end(), headers.begin(), headers.end());

    Exchange exchange(progress, MakeSecureUrl(url), milliseconds);
    ResponseHeader header;
    LTaskResult result = exchange.Begin(method, all_headers, body);
    if (result == LTaskResult::Done)
        result = exchange.ReceiveHeader(header);
    status = header.status;
    if (result != LTaskResult::Done)
        return result;
    return exchange.ReceiveBody(header, [&](std::string_view block) {
        response_body.append(block);
        // Tested after appending, so a body of exactly kLargestBody passes. A failure leaves in
        // response_body what has arrived until then.
        return response_body.size() <= kLargestBody;
    });
}
