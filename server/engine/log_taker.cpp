/*
 * Listens on loopback under one number for TCP and UDP, cuts what arrives into messages, and
 * appends those that parse as JSON to clients.log. accept(), read() and receive() each start one
 * asynchronous operation whose handler starts the next. Both ways end in take(), which can also be
 * called directly. Nothing here is locked, so everything has to happen on the loop's thread.
 */
#include "server/engine/log_taker.h"

#include "core/parsing.h"

#include <fstream>

namespace vq::server
{

namespace
{
constexpr std::uintmax_t largestLog = 8 << 20; // bytes; then a new one begins, and the last one stays beside it
constexpr std::size_t longestLine = 64 << 10;
}

LogTaker::LogTaker(asio::io_context& loop, int port, const std::filesystem::path& folder)
    : acceptor_(loop), datagrams_(loop), file_(folder.empty() ? folder : folder / "clients.log")
{
    // A port that is free for TCP may be taken for UDP. This one stays open while another is sought, so that it isn't
    // found again.
    const auto here = asio::ip::address_v4::loopback();
    asio::error_code taken;
    // A given port gets one try, as another would meet the same number. With port 0 each round
    // draws a new one. Only a failed UDP bind leads to another round; a failure of the acceptor
    // throws at once.
    int tries = port == 0 ? 100 : 1;
    do {
        acceptor_ = asio::ip::tcp::acceptor(loop, {here, static_cast<asio::ip::port_type>(port)});
        datagrams_ = asio::ip::udp::socket(loop, asio::ip::udp::v4());
        datagrams_.bind({here, acceptor_.local_endpoint().port()}, taken);
    } while (taken && --tries > 0);
    if (taken)
        throw asio::system_error(taken, "the port for logs");
    accept();
    receive();
}

void LogTaker::accept()
{
    acceptor_.async_accept([this](asio::error_code failed, asio::ip::tcp::socket socket) {
        // Other errors cost one connection; this one means that the acceptor itself is being
        // closed.
        if (failed == asio::error::operation_aborted)
            return;
        if (!failed)
            read(std::make_shared<Visitor>(std::move(socket)));
        accept();
    });
}

void LogTaker::read(const std::shared_ptr<Visitor>& visitor)
{
    // The handler holds the visitor. When no further read is started, the last pointer goes and
    // the socket closes.
    visitor->socket.async_read_some(asio::buffer(visitor->chunk),
                                    [this, visitor](asio::error_code failed, std::size_t count) {
                                        if (!failed && takeFrames(visitor->frames, {visitor->chunk.data(), count}))
                                            read(visitor);
                                    });
}

void LogTaker::receive()
{
    datagrams_.async_receive(asio::buffer(datagram_), [this](asio::error_code failed, std::size_t count) {
        if (failed == asio::error::operation_aborted)
            return;
        // Each datagram gets a reader of its own, so an incomplete message can't run into the next
        // one.
        FrameReader frames;
        if (!failed)
            takeFrames(frames, {datagram_.data(), count});
        receive();
    });
}

// False when this is no stream of ours.
bool LogTaker::takeFrames(FrameReader& frames, std::string_view bytes)
{
    try {
        frames.add(bytes);
        while (const auto message = frames.next())
            take(*message);
        return true;
    } catch (const DataError&) {
        // Messages ahead of the bad bytes have already been taken.
        return false;
    }
}

void LogTaker::take(const std::string& line)
{
    if (file_.empty() || line.size() > longestLine)
        return;
    std::string record;
    try {
        // Writing the parsed value anew puts each record on one line: line breaks inside texts
        // come out escaped.
        record = parseOutside(line).dump();
    } catch (const DataError&) {
        return;
    }
    std::error_code none;
    // For a file that doesn't exist yet, file_size returns the largest number and sets the error,
    // hence the second condition.
    if (std::filesystem::file_size(file_, none) > largestLog && !none)
        std::filesystem::rename(file_, file_.string() + ".before", none);
    std::ofstream(file_, std::ios::app) << record << '\n';
}

}
