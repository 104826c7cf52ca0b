const DEVICE = /^(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³]|conin\$|conout\$)$/i

/** Whether a file of this name would be a device on Windows, whatever its extension. */
export const namesDevice = (fileName: string): boolean => DEVICE.test(fileName.split('.')[0]!.trim())
