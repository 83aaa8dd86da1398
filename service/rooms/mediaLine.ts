// One browser's media line. The library behind it only knows of a data channel: that is enough for it to set up the
// connection and its keys, and to hand over all packets as they come.
import {
  GenericNack,
  PictureLossIndication,
  ReceiverEstimatedMaxBitrate,
  RtcpPayloadSpecificFeedback,
  RTCPeerConnection,
  RtcpSrPacket,
  RtpHeader,
  type RtcpPacket,
  type RtpPacket,
} from 'werift'
import { transportLines, transportOffer } from './sdp'

/** How a viewer's browser knows the packets of a track. */
export interface Label {
  payloadType: number
  /** Header extension that carries the section's name, and the name. */
  extension: number
  mid: string
}

interface Listeners {
  open(): void
  packet(packet: RtpPacket): void
  /** What the browser says about a stream that it sends, named by its number. */
  report(ssrc: number, packet: RtcpPacket): void
  /** What it wants of a stream that it receives: lost packets again, or a whole picture. */
  wish(ssrc: number, packet: RtcpPacket): void
}

/** A packet that is not sent any more, because the line is closing, is nobody's loss. */
const attempt = (sending: Promise<unknown>) => void sending.catch(() => {})

const bitsPerSecond = 4_000_000

export class MediaLine {
  private readonly peer = new RTCPeerConnection({
    // Nothing but this machine reaches the local service.
    iceUseIpv4: false,
    iceUseIpv6: false,
    iceAdditionalHostAddresses: ['127.0.0.1'],
    iceInterfaceAddresses: { udp4: '127.0.0.1' },
    iceServers: [],
  })

  /** Answers the lines that tell the browser where to connect to. */
  async open(offer: string): Promise<string[]> {
    // Firefox pairs no address of its own with 127.0.0.1: for it, and only for it, the line listens on the network, too.
    if (offer.includes('\no=mozilla'))
      this.peer.setConfiguration({ iceUseIpv4: true, iceInterfaceAddresses: { udp4: '0.0.0.0' } })
    await this.peer.setRemoteDescription({ type: 'offer', sdp: transportOffer(offer) })
    await this.peer.setLocalDescription(await this.peer.createAnswer())
    return transportLines(this.peer.localDescription!.sdp)
  }

  private get transport() {
    return this.peer.dtlsTransports[0]!
  }

  listen({ open, packet, report, wish }: Listeners) {
    this.peer.connectionStateChange.subscribe((state) => state === 'connected' && open())
    this.transport.onRtp.subscribe(packet)
    this.transport.onRtcp.subscribe((heard) => {
      if (heard instanceof RtcpSrPacket) {
        const { ssrc, senderInfo } = heard
        return report(ssrc, new RtcpSrPacket({ ssrc, senderInfo }))
      }
      const feedback = 'feedback' in heard ? heard.feedback : null
      if (feedback instanceof GenericNack) wish(feedback.mediaSourceSsrc, heard)
      if (feedback instanceof PictureLossIndication) wish(feedback.mediaSsrc, heard)
    })
  }

  private get isOpen() {
    return this.peer.connectionState === 'connected'
  }

  send({ header, payload }: RtpPacket, { payloadType, extension, mid }: Label) {
    if (!this.isOpen) return
    const { marker, sequenceNumber, timestamp, ssrc, padding, paddingSize } = header
    const extensions = [{ id: extension, payload: Buffer.from(mid) }]
    const own = { marker, sequenceNumber, timestamp, ssrc, padding, paddingSize }
    attempt(
      this.transport.sendRtp(payload, new RtpHeader({ ...own, payloadType, extension: true, extensions })),
    )
  }

  sendReport(packet: RtcpPacket) {
    if (this.isOpen) attempt(this.transport.sendRtcp([packet]))
  }

  /** Tells how much the browser may send. */
  allow(ssrcs: number[]) {
    const exponent = 6
    const feedback = new ReceiverEstimatedMaxBitrate({
      ssrcNum: ssrcs.length,
      ssrcFeedbacks: ssrcs,
      brExp: exponent,
      brMantissa: bitsPerSecond >> exponent,
    })
    this.sendReport(new RtcpPayloadSpecificFeedback({ feedback }))
  }

  close() {
    attempt(this.peer.close())
  }
}
